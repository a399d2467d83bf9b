#pragma once

#include <platform/xaudio2/detail/Resampler.h>
#include <platform/xaudio2/detail/Voice.h>

namespace XAudio2
{

/// A voice that plays a queue of buffers.
class SourceVoice final : public Voice<IXAudio2SourceVoice>
{
public:
    SourceVoice( Engine& engine, const WAVEFORMATEX& format, float maxRatio, IXAudio2VoiceCallback* callback,
        Node* destination );

    ~SourceVoice() override { m_queue.Drop(); }

    static bool IsPlayable( const WAVEFORMATEX& format );

    HRESULT Start() override { return SetStarted( "Start", true ); }

    HRESULT Stop() override { return SetStarted( "Stop", false ); }

    HRESULT SubmitSourceBuffer( const XAUDIO2_BUFFER* buffer ) override;
    HRESULT FlushSourceBuffers() override;

    void GetState( XAUDIO2_VOICE_STATE* state, UINT32 ) override { *state = m_queue.GetState(); }

    HRESULT SetFrequencyRatio( float ratio ) override;

    void GetFrequencyRatio( float* ratio ) override { *ratio = m_ratio; }

    HRESULT SetSourceSampleRate( UINT32 rate ) override;

    /// Adds the next block to the destination. The planes are room to work in.
    void Mix( UINT32 deviceRate, std::size_t frames, Planes& decoded, Planes& resampled );

    void RaiseError( HRESULT error ) const { m_queue.RaiseError( error ); }

private:
    HRESULT SetStarted( const char* call, bool started );

    const float m_maxRatio;
    std::atomic<float> m_ratio = 1;
    std::atomic<bool> m_isStarted = false;

    std::mutex m_readMutex; ///< held while the buffers are read or dropped
    BufferQueue m_queue;
    Resampler m_resampler;
};

} // namespace XAudio2
