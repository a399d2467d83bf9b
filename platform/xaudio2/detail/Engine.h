#pragma once

#include <memory>
#include <span>
#include <thread>

#include <platform/com/Object.h>
#include <platform/xaudio2/Host.h>
#include <platform/xaudio2/XAudio2.h>
#include <platform/xaudio2/detail/Lanes.h>

namespace XAudio2
{

class Node;
class SourceVoice;

/// Owns the voices and mixes them block by block: the sources, then the submixes by stage, then the master.
class Engine final : public Com::Object<IXAudio2>
{
public:
    Engine();
    ~Engine() override;

    void SetDebugConfiguration( const XAUDIO2_DEBUG_CONFIGURATION* configuration ) override;
    HRESULT RegisterForCallbacks( IXAudio2EngineCallback* callback ) override;
    void UnregisterForCallbacks( IXAudio2EngineCallback* callback ) override;
    HRESULT CreateMasteringVoice( IXAudio2MasteringVoice** voice, AUDIO_STREAM_CATEGORY ) override;
    HRESULT CreateSubmixVoice( IXAudio2SubmixVoice** voice, UINT32 channels, UINT32 rate, UINT32,
        UINT32 stage, const XAUDIO2_VOICE_SENDS* sends ) override;
    HRESULT CreateSourceVoice( IXAudio2SourceVoice** voice, const WAVEFORMATEX* format, UINT32,
        float maxRatio, IXAudio2VoiceCallback* callback, const XAUDIO2_VOICE_SENDS* sends ) override;
    void StopEngine() override;

    // For the voices.
    void Destroy( Node* voice );
    HRESULT Refuse( const char* call ) const;

    // For the Host.
    std::vector<float> RenderByHand( std::size_t frames );
    void LoseDevice( HRESULT error );
    void RaiseVoiceError( HRESULT error );
    std::size_t GetVoiceCount() const;

private:
    Node* FindDestination( const XAUDIO2_VOICE_SENDS* sends ) const;
    void Run( std::stop_token stop, Device device );
    void MixBlock( std::span<float> interleaved );
    void StopThread();

    std::atomic<bool> m_tracesErrors = false;

    mutable std::mutex m_mutex; ///< held while a block is mixed, and while the lists change
    Device m_device;
    bool m_isRunning = false;
    bool m_isLost = false;
    std::vector<IXAudio2EngineCallback*> m_callbacks;
    Node* m_master = nullptr;
    std::vector<std::unique_ptr<Node>> m_buses; ///< the submixes by stage, and the master behind them
    std::vector<std::unique_ptr<SourceVoice>> m_sources;
    Planes m_decoded;
    Planes m_resampled;
    Planes m_output;

    std::jthread m_thread;
};

} // namespace XAudio2
