#pragma once

#include <atomic>

#include <platform/xaudio2/XAudio2.h>

#include <vorl/sound/detail/AudioVoice.h>

namespace Vorl
{

/// Counts what the mixing thread reports of a voice, for the main thread to take.
class AudioVoiceCallbackXAudio2 final : public XAudio2::IXAudio2VoiceCallback
{
public:
    void OnBufferEnd( void* ) override { ++m_buffersEnded; }

    void OnStreamEnd() override { m_streamEnded = true; }

    void OnVoiceError( void*, HRESULT error ) override;

    /// For reports; the text lives as long as the process.
    void SetSoundName( const char* name ) { m_soundName = name; }

    AudioVoice::Reports TakeReports()
    {
        return { m_buffersEnded.exchange( 0 ), m_streamEnded.exchange( false ) };
    }

private:
    std::atomic<std::uint32_t> m_buffersEnded = 0;
    std::atomic<bool> m_streamEnded = false;
    std::atomic<const char*> m_soundName = "";
};

/// Owns one source voice of the mixer.
class AudioVoiceXAudio2 final : public AudioVoice
{
public:
    using AudioVoice::AudioVoice;
    ~AudioVoiceXAudio2() override;

    /// Makes the source voice; without an output it feeds the master. False, after a report, when that fails.
    bool Create( XAudio2::IXAudio2& engine, const AudioFormat& format, XAudio2::IXAudio2Voice* output );

    XAudio2::IXAudio2SourceVoice& GetXVoice() const { return *m_voice; }

    AudioVoiceCallbackXAudio2& GetCallback() { return m_callback; }

    bool HasPlayed() const { return m_hasPlayed; }

    HRESULT Start();

    bool Setup( const AudioFormat& format ) override;
    void Reset() override;
    void ApplyOutputMatrix() override;

    void SetFrequencyRatio( float ratio ) override { m_voice->SetFrequencyRatio( ratio ); }

    Reports TakeReports() override { return m_callback.TakeReports(); }

private:
    XAudio2::IXAudio2SourceVoice* m_voice = nullptr;
    AudioVoiceCallbackXAudio2 m_callback;
    bool m_hasPlayed = false;
};

} // namespace Vorl
