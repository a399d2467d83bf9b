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

    bool IsSilent() const { return m_resampler.IsDry() && m_queue.IsEmpty(); }

    /// How many frames of the buffers one of the device takes.
    double GetStep() const { return double( m_ratio ) * m_rate / m_deviceRate; }

    /// Copies the next block, as the buffers are about to go.
    void KeepTail();

    const float m_maxRatio;
    std::atomic<float> m_ratio = 1;
    std::atomic<bool> m_isStarted = false;

    std::mutex m_readMutex; ///< held while the buffers are read or dropped; guards the rest
    BufferQueue m_queue;
    Resampler m_resampler;
    bool m_isSounding = false; ///< the last block has not faded out
    UINT32 m_deviceRate = 0;   ///< of the last block, like its frames
    std::size_t m_blockFrames = 0;
    Planes m_tail; ///< the last block of a sound that was flushed
    std::size_t m_tailFrames = 0;
};

} // namespace XAudio2
