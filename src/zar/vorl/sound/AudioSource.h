#pragma once

#include <functional>

#include <vorl/memory/SharedPtr.h>
#include <vorl/sound/definition/SoundDef.h>
#include <vorl/sound/detail/AudioFormat.h>
#include <vorl/sound/detail/BufferIndexFifo.h>

namespace Vorl
{

class AudioAbstract;
class AudioBuffer;
class AudioBufferCallbackAbstract;
class AudioFileMetadata;
class AudioLoaderStream;
class AudioVoice;

/// One play of a sound: from one buffer that holds it all, or from two that a stream or a callback fills in turn.
/// The device makes it, lends it a voice and updates it. All of it belongs to the main thread: what the voice and the
/// loader have done meanwhile, it learns in the tick.
class AudioSource : public std::enable_shared_from_this<AudioSource>
{
public:
    enum State : std::int32_t
    {
        AUDIO_STATE_STOPPED,
        AUDIO_STATE_STARTING, ///< a stream that waits for its first buffer
        AUDIO_STATE_STOPPING,
        AUDIO_STATE_PLAYING,
        AUDIO_STATE_PAUSED
    };

    enum Action
    {
        AUDIO_ACTION_STOP,
        AUDIO_ACTION_PLAY, ///< from the start time when it is stopped, from where it was when it is paused
        AUDIO_ACTION_PAUSE
    };

    /// It is a whole-buffer source until it gets a stream, unless it has a callback.
    AudioSource( SharedPtr<const SoundDef> definition, const AudioFormat& format, AudioAbstract& audio,
        SharedPtr<AudioBufferCallbackAbstract> callback = {} );
    virtual ~AudioSource();

    void SetBuffer( SharedPtr<AudioBuffer> buffer );

    /// Null takes the stream away.
    void SetStream( UniquePtr<AudioLoaderStream> stream );

    void SetName( UtfStringView name ) { m_name = name; }

    /// What it plays from. When that changes, a stream and a loop end at once, so that they can begin anew.
    void SetFile( SharedPtr<const AudioFileMetadata> file ) { m_file = std::move( file ); }

    /// A generated sound never loops.
    void SetLoop( bool loop ) { m_loop = loop && !m_bufferCallback; }

    void SetStartTime( float seconds ) { m_startTime = seconds; }

    void SetVolume( float volume );

    void SetDistanceCurveId( std::int16_t id ) { m_distanceCurveId = id; }

    void SetStoppedCallback( std::function<void( AudioSource& )> callback )
    {
        m_stoppedCallback = std::move( callback );
    }

    virtual void SetChannel( SharedPtr<AudioVoice> voice );

    /// One that does not fit the state does nothing.
    void DoAction( Action action );

    /// Stops at once, whatever the stop mode.
    void Halt();

    void Update( float seconds );

    /// The oldest buffer that the loader was given is filled, or cannot be. What an earlier play asked for is dropped.
    void NotifyDataRequestDone( std::uint32_t play );
    void NotifyReadError( std::uint32_t play );

    State GetState() const { return m_state; }

    bool IsStopped() const { return m_state == AUDIO_STATE_STOPPED; }

    bool IsStreaming() const { return m_streaming; }

    bool IsChannelAssigned() const { return m_channel != nullptr; }

    bool IsOnSubmix( std::uint8_t submix ) const;

    /// Seconds into the sound, as of the last tick.
    float GetPosition() const { return m_position; }

    float GetVolume() const { return m_volume; }

    std::int16_t GetDistanceCurveId() const { return m_distanceCurveId; }

    const SoundDef& GetDefinition() const { return *m_definition; }

    const AudioFormat& GetFormat() const { return m_format; }

    const SharedPtr<AudioVoice>& GetChannel() const { return m_channel; }

    AudioBufferCallbackAbstract* GetBufferCallback() const { return m_bufferCallback.get(); }

    AudioAbstract& GetAudio() const { return m_audio; }

protected:
    // What a device does with the voice. A result below 0 is a failure.
    virtual std::int32_t StartVoice() = 0; ///< a whole-buffer source hands its buffer over first
    virtual std::int32_t StopVoice() = 0;  ///< drops the buffers
    virtual std::int32_t PauseVoice() = 0;
    virtual std::int32_t ResumeVoice() = 0;
    virtual std::int32_t SubmitBuffer(
        const AudioBuffer& buffer, bool last, bool loop, std::int64_t playBegin ) = 0;
    virtual void ApplyVolume() = 0;

    virtual void UpdatePosition() {}

    /// The seconds of one pass; 0 for a generated sound.
    float GetLength() const;

    SharedPtr<AudioBuffer> m_buffer[BUFFERS_COUNT]; ///< a whole sound is in the first
    float m_startTime = 0;
    float m_position = 0;
    bool m_loop = false;

private:
    void Play();
    void Stop();
    void CollectVoiceReports();
    void OnStopped();
    bool HasFileChanged() const;

    // AudioSourceStreaming.cpp
    void PrepareBuffers();
    std::int64_t GetStreamBufferSize() const;
    void SeekToStartTime();
    void UpdateStreaming();
    void Submit();
    void RequestData();
    void ReadStream( const SharedPtr<AudioBuffer>& buffer );
    void NotifyBufferPlayed();
    void ResetBuffers();
    bool IsDrained() const;

    SharedPtr<const SoundDef> m_definition;
    AudioFormat m_format;
    AudioAbstract& m_audio;
    UtfString m_name;
    SharedPtr<const AudioFileMetadata> m_file;
    State m_state = AUDIO_STATE_STOPPED;
    float m_basePitch;
    float m_volume = 1;
    std::int16_t m_distanceCurveId = -1;
    SharedPtr<AudioVoice> m_channel;
    std::function<void( AudioSource& )> m_stoppedCallback;
    bool m_streamEnded = false; ///< the voice has played the last buffer

    bool m_streaming;
    UniquePtr<AudioLoaderStream> m_stream;
    SharedPtr<AudioBufferCallbackAbstract> m_bufferCallback;
    bool m_endOfStream = false; ///< no more buffers are filled
    std::uint32_t m_play = 0;   ///< another number whenever the jobs under way no longer count

    // A buffer goes round these four: empty, with the loader, filled, with the voice.
    BufferIndexFifo m_freeBuffers;
    BufferIndexFifo m_pendingBuffers;
    BufferIndexFifo m_readyBuffers;
    BufferIndexFifo m_queuedBuffers;
};

} // namespace Vorl
