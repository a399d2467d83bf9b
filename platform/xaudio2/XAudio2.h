#pragma once

#include <platform/com/Com.h>

/// The mixer: source voices play queues of buffers into submix voices, and those into the mastering voice.
///
///     XAudio2Create( &engine );
///     engine->CreateMasteringVoice( &master );
///     engine->CreateSourceVoice( &voice, &format );
///     voice->SubmitSourceBuffer( &buffer );
///     voice->Start();
///
/// Setters never wait for the mixing and take effect with the next block of 10 ms, over which volumes glide. A voice
/// that is stopped or flushed fades out over that block, and one that goes on fades in.
/// Callbacks come from the mixing thread; they may set values and submit buffers, but neither flush, create nor
/// destroy voices.
namespace XAudio2
{

inline constexpr HRESULT XAUDIO2_E_INVALID_CALL = HRESULT( 0x88960001 );
inline constexpr HRESULT XAUDIO2_E_DEVICE_INVALIDATED = HRESULT( 0x88960004 );
inline constexpr HRESULT XAUDIO2_E_DEVICE_DISCONNECTED = HRESULT( 0x88880001 );

inline constexpr UINT32 XAUDIO2_END_OF_STREAM = 0x40;
inline constexpr UINT32 XAUDIO2_VOICE_NOSAMPLESPLAYED = 0x100;
inline constexpr UINT32 XAUDIO2_LOOP_INFINITE = 255;
inline constexpr UINT32 XAUDIO2_LOG_ERRORS = 1;
inline constexpr UINT32 XAUDIO2_LOG_WARNINGS = 2;

inline constexpr UINT32 XAUDIO2_MAX_QUEUED_BUFFERS = 64;
inline constexpr UINT32 XAUDIO2_MAX_AUDIO_CHANNELS = 64;
inline constexpr UINT32 XAUDIO2_MIN_SAMPLE_RATE = 1000;
inline constexpr UINT32 XAUDIO2_MAX_SAMPLE_RATE = 200000;
inline constexpr float XAUDIO2_MIN_FREQ_RATIO = 1 / 1024.0f;

inline constexpr UINT16 WAVE_FORMAT_PCM = 1;
inline constexpr DWORD SPEAKER_LOW_FREQUENCY = 0x8;

enum AUDIO_STREAM_CATEGORY
{
    AudioCategory_GameEffects = 6
};

enum XAUDIO2_FILTER_TYPE
{
    LowPassFilter
};

/// Samples of 8 bits are unsigned, those of 16 signed.
struct WAVEFORMATEX
{
    UINT16 wFormatTag;
    UINT16 nChannels;
    UINT32 nSamplesPerSec;
    UINT32 nAvgBytesPerSec;
    UINT16 nBlockAlign;
    UINT16 wBitsPerSample;
    UINT16 cbSize;
};

/// Begins and lengths count frames; a length of 0 reaches to the end. The record is copied, the samples are not.
struct XAUDIO2_BUFFER
{
    UINT32 Flags = 0;
    UINT32 AudioBytes = 0;
    const BYTE* pAudioData = nullptr;
    UINT32 PlayBegin = 0;
    UINT32 PlayLength = 0;
    UINT32 LoopBegin = 0;
    UINT32 LoopLength = 0;
    UINT32 LoopCount = 0;
    void* pContext = nullptr;
};

struct XAUDIO2_VOICE_DETAILS
{
    UINT32 InputChannels;
    UINT32 InputSampleRate;
};

struct XAUDIO2_VOICE_STATE
{
    void* pCurrentBufferContext;
    UINT32 BuffersQueued;
    UINT64 SamplesPlayed; ///< since the last end of a stream or flush
};

/// A frequency of 1 lets everything pass.
struct XAUDIO2_FILTER_PARAMETERS
{
    XAUDIO2_FILTER_TYPE Type;
    float Frequency;
    float OneOverQ;
};

/// With XAUDIO2_LOG_ERRORS traced, invalid calls are named on the standard error stream.
struct XAUDIO2_DEBUG_CONFIGURATION
{
    UINT32 TraceMask;
    UINT32 BreakMask;
};

class IXAudio2Voice
{
public:
    virtual void GetVoiceDetails( XAUDIO2_VOICE_DETAILS* details ) = 0;
    virtual HRESULT SetVolume( float volume ) = 0;
    virtual void GetVolume( float* volume ) = 0;
    virtual HRESULT SetFilterParameters( const XAUDIO2_FILTER_PARAMETERS* parameters ) = 0;

    /// The level from input i to output o is `levels[o * sourceChannels + i]`. Null is the voice's destination.
    virtual HRESULT SetOutputMatrix( IXAudio2Voice* destination, UINT32 sourceChannels,
        UINT32 destinationChannels, const float* levels ) = 0;

    /// Flushes as well. Voices that sent to this one are no longer heard.
    virtual void DestroyVoice() = 0;

protected:
    ~IXAudio2Voice() = default;
};

struct XAUDIO2_SEND_DESCRIPTOR
{
    UINT32 Flags;
    IXAudio2Voice* pOutputVoice;
};

/// A voice has one destination; without a list that is the mastering voice.
struct XAUDIO2_VOICE_SENDS
{
    UINT32 SendCount;
    XAUDIO2_SEND_DESCRIPTOR* pSends;
};

class IXAudio2SourceVoice : public IXAudio2Voice
{
public:
    virtual HRESULT Start() = 0;

    /// Keeps the buffers and the place in them.
    virtual HRESULT Stop() = 0;

    virtual HRESULT SubmitSourceBuffer( const XAUDIO2_BUFFER* buffer ) = 0;

    /// When it returns no buffer is read any more, and each dropped one has been reported as ended.
    virtual HRESULT FlushSourceBuffers() = 0;

    /// A buffer counts as queued until its end has been reported.
    virtual void GetState( XAUDIO2_VOICE_STATE* state, UINT32 flags = 0 ) = 0;

    virtual HRESULT SetFrequencyRatio( float ratio ) = 0;
    virtual void GetFrequencyRatio( float* ratio ) = 0;
    virtual HRESULT SetSourceSampleRate( UINT32 rate ) = 0;
};

class IXAudio2SubmixVoice : public IXAudio2Voice
{
};

class IXAudio2MasteringVoice : public IXAudio2Voice
{
public:
    virtual HRESULT GetChannelMask( DWORD* mask ) = 0;
};

class IXAudio2VoiceCallback
{
public:
    virtual void OnBufferEnd( void* context ) = 0;

    /// A buffer with XAUDIO2_END_OF_STREAM has been played to its end.
    virtual void OnStreamEnd() = 0;

    virtual void OnVoiceError( void* context, HRESULT error ) = 0;

protected:
    ~IXAudio2VoiceCallback() = default;
};

class IXAudio2EngineCallback
{
public:
    virtual void OnCriticalError( HRESULT error ) = 0;

protected:
    ~IXAudio2EngineCallback() = default;
};

/// Its last Release destroys the voices that are left.
class IXAudio2 : public IUnknown
{
public:
    virtual void SetDebugConfiguration( const XAUDIO2_DEBUG_CONFIGURATION* configuration ) = 0;
    virtual HRESULT RegisterForCallbacks( IXAudio2EngineCallback* callback ) = 0;
    virtual void UnregisterForCallbacks( IXAudio2EngineCallback* callback ) = 0;

    /// Opens the default device with its own channels and rate, and begins to mix.
    virtual HRESULT CreateMasteringVoice(
        IXAudio2MasteringVoice** voice, AUDIO_STREAM_CATEGORY category = AudioCategory_GameEffects ) = 0;

    /// It can only send to a voice of a later stage. All are mixed at the device's rate.
    virtual HRESULT CreateSubmixVoice( IXAudio2SubmixVoice** voice, UINT32 channels, UINT32 rate,
        UINT32 flags = 0, UINT32 stage = 0, const XAUDIO2_VOICE_SENDS* sends = nullptr ) = 0;

    virtual HRESULT CreateSourceVoice( IXAudio2SourceVoice** voice, const WAVEFORMATEX* format,
        UINT32 flags = 0, float maxFrequencyRatio = 2, IXAudio2VoiceCallback* callback = nullptr,
        const XAUDIO2_VOICE_SENDS* sends = nullptr ) = 0;

    virtual void StopEngine() = 0;
};

HRESULT XAudio2Create( IXAudio2** engine );

} // namespace XAudio2

COM_IDENTIFY( XAudio2::IXAudio2 )
