#pragma once

#include <platform/xaudio2/XAudio2.h>

#include <vorl/sound/detail/AudioBase.h>

namespace Vorl
{

class MMNotificationClient;

/// The device that really plays: it owns the mixer, its mastering voice and a submix voice for each node of the graph.
class AudioXAudio2 final : public AudioBase
{
public:
    explicit AudioXAudio2( Vfs* vfs, std::uint16_t maxVoiceCount = 250 );
    ~AudioXAudio2() override;

    std::int32_t Initialize( const AudioInitDesc& desc ) override;
    void OnTick( float seconds ) override;
    void Shutdown() override;

    void MarkDeviceLost() override { m_engineCallback.deviceLost = true; }

    /// None once the device is lost, so that nobody tries.
    std::size_t GetFreeVoiceCount() const override
    {
        return m_engineCallback.deviceLost ? 0 : AudioBase::GetFreeVoiceCount();
    }

    SharedPtr<AudioBuffer> CreateBuffer(
        const AudioFormat& format, std::int64_t size, SeekableStream* stream ) override;
    SharedPtr<AudioSource> CreateSourceForBuffer(
        SharedPtr<const SoundDef> definition, SharedPtr<AudioBuffer> buffer ) override;
    SharedPtr<AudioSource> CreateSourceWithCallback( SharedPtr<const SoundDef> definition,
        const AudioFormat& format, SharedPtr<AudioBufferCallbackAbstract> callback ) override;
    SharedPtr<AudioSource> CreateStreamSource(
        SharedPtr<const SoundDef> definition, const AudioFormat& format ) override;

    void SetSubmixVolume( UtfStringView name, float volume ) override;
    float GetSubmixVolume( UtfStringView name ) override;
    void SetSubmixGain( UtfStringView name, float gain ) override;
    std::uint8_t GetSubmixIndex( UtfStringView name ) override;
    UtfString GetVolumeReport() override;

private:
    struct EngineCallback final : XAudio2::IXAudio2EngineCallback
    {
        void OnCriticalError( HRESULT error ) override;

        std::atomic<bool> deviceLost = false;
    };

    struct Submix
    {
        UtfString name;
        XAudio2::IXAudio2Voice* voice;
        float volume = 1;
        float gain = 1;
    };

    void ReadDevice( XAudio2::IXAudio2MasteringVoice& master );
    void CreateSubmixes(
        const AudioGraphNode& parent, XAudio2::IXAudio2Voice* parentVoice, std::uint32_t depth );

    /// Null, after one report, for a name that none has from the first index on.
    Submix* FindSubmix( UtfStringView name, std::size_t first = 0 );

    void SetFactor( UtfStringView name, float Submix::*factor, float volume );
    SharedPtr<AudioEmitter> CreateEmitter() override;
    SharedPtr<AudioVoice> _CreateVoice(
        const AudioFormat& format, std::uint8_t submix, std::uint8_t flags ) override;

    ComPtr<XAudio2::IXAudio2> m_engine;
    EngineCallback m_engineCallback;
    UniquePtr<MMNotificationClient> m_notificationClient;
    Vector<Submix> m_submixes; ///< by their indices, so the master is the first
    FlatSet<UtfString> m_unknownSubmixes;
};

} // namespace Vorl
