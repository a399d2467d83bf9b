#include <vorl/sound/detail/AudioNull.h>

#include <vorl/sound/AudioSource.h>
#include <vorl/sound/detail/AudioLoader.h>
#include <vorl/sound/detail/DistanceCurve.h>

namespace Vorl
{

namespace
{

class AudioSourceNull final : public AudioSource
{
    using AudioSource::AudioSource;

    std::int32_t StartVoice() override { return 0; }

    std::int32_t StopVoice() override { return 0; }

    std::int32_t PauseVoice() override { return 0; }

    std::int32_t ResumeVoice() override { return 0; }

    std::int32_t SubmitBuffer( const AudioBuffer&, bool, bool, std::int64_t ) override { return 0; }

    void ApplyVolume() override {}
};

} // namespace

AudioNull::~AudioNull()
{
    m_loader.reset(); // its worker makes buffers through this device
}

std::int32_t AudioNull::Initialize( const AudioInitDesc& desc )
{
    m_distanceCurveFactory = MakeUnique<DistanceCurveFactoryNull>( m_maxDistance );
    return AudioBase::Initialize( desc );
}

SharedPtr<AudioBuffer> AudioNull::CreateBuffer( const AudioFormat& format, std::int64_t, SeekableStream* )
{
    return MakeShared<AudioBuffer>( format, 1, &m_allocator );
}

SharedPtr<AudioSource> AudioNull::CreateSourceForBuffer(
    SharedPtr<const SoundDef> definition, SharedPtr<AudioBuffer> buffer )
{
    return CreateStreamSource( std::move( definition ), buffer->GetFormat() );
}

SharedPtr<AudioSource> AudioNull::CreateSourceWithCallback(
    SharedPtr<const SoundDef> definition, const AudioFormat& format, SharedPtr<AudioBufferCallbackAbstract> )
{
    return CreateStreamSource( std::move( definition ), format );
}

SharedPtr<AudioSource> AudioNull::CreateStreamSource(
    SharedPtr<const SoundDef> definition, const AudioFormat& format )
{
    return MakeShared<AudioSourceNull>( std::move( definition ), format, *this );
}

} // namespace Vorl
