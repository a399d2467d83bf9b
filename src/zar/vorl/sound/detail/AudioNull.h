#pragma once

#include <vorl/sound/detail/AudioBase.h>

namespace Vorl
{

/// The device where sound is off or has failed: every call works, but it has no voice, so nothing ever starts.
class AudioNull final : public AudioBase
{
public:
    explicit AudioNull( Vfs* vfs )
        : AudioBase( vfs, 0 )
    {
    }

    ~AudioNull() override;

    std::int32_t Initialize( const AudioInitDesc& desc ) override;

    /// Only the mix modifiers move on, so that the stopped ones are forgotten.
    void OnTick( float seconds ) override { GetMixModifiers().Update( seconds ); }

    void Shutdown() override {}

    SharedPtr<AudioBuffer> CreateBuffer( const AudioFormat& format, std::int64_t, SeekableStream* ) override;
    SharedPtr<AudioSource> CreateSourceForBuffer(
        SharedPtr<const SoundDef> definition, SharedPtr<AudioBuffer> buffer ) override;
    SharedPtr<AudioSource> CreateSourceWithCallback( SharedPtr<const SoundDef> definition,
        const AudioFormat& format, SharedPtr<AudioBufferCallbackAbstract> ) override;
    SharedPtr<AudioSource> CreateStreamSource(
        SharedPtr<const SoundDef> definition, const AudioFormat& format ) override;

    void SetSubmixVolume( UtfStringView, float ) override {}

    float GetSubmixVolume( UtfStringView ) override { return 0; }

    void SetSubmixGain( UtfStringView, float ) override {}

private:
    SharedPtr<AudioEmitter> CreateEmitter() override { return nullptr; }

    SharedPtr<AudioVoice> _CreateVoice( const AudioFormat&, std::uint8_t, std::uint8_t ) override
    {
        return nullptr;
    }
};

} // namespace Vorl
