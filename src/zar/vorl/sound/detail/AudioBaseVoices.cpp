#include <vorl/sound/detail/AudioBase.h>

#include <vorl/perf/ProfilerScope.h>
#include <vorl/sound/AudioSource.h>
#include <vorl/sound/detail/AudioVoice.h>
#include <vorl/sound/detail/SoundLog.h>

namespace Vorl
{

namespace
{

/// Sounds that go straight to the master leave so many voices to the others.
constexpr std::size_t cVoicesKeptFromMaster = 5;

using Voices = Vector<SharedPtr<AudioVoice>>;

/// The last takes its place.
SharedPtr<AudioVoice> Take( Voices& voices, Voices::iterator place )
{
    place->swap( voices.back() );
    SharedPtr<AudioVoice> voice = std::move( voices.back() );
    voices.pop_back();
    return voice;
}

} // namespace

bool AudioBase::AssignChannel( AudioSource& source, std::uint8_t submix, std::uint8_t voiceFlags )
{
    const ProfilerScope zone( "AudioBase.AssignChannel" );
    if ( source.IsOnSubmix( submix ) )
        return true;
    if ( source.IsChannelAssigned() )
    {
        SoundLog( "SOUND: Warning: buss change" );
        source.Halt();
        ReleaseChannel( source );
    }
    source.SetChannel( GetOrCreateVoice( source.GetFormat(), submix, voiceFlags ) );
    return source.IsChannelAssigned();
}

SharedPtr<AudioVoice> AudioBase::GetOrCreateVoice(
    const AudioFormat& format, std::uint8_t submix, std::uint8_t flags )
{
    const std::size_t free = GetFreeVoiceCount();
    if ( free <= ( submix == 0 ? cVoicesKeptFromMaster : 0 ) )
        return nullptr;
    SharedPtr<AudioVoice> voice = TakeReleasedVoice( format, submix, flags );
    if ( !voice )
    {
        if ( m_voicesReleased.size() == free )
            m_voicesReleased.pop_back();
        voice = _CreateVoice( format, submix, flags );
    }
    if ( voice )
    {
        voice->ComputeOutputMatrix();
        voice->ApplyOutputMatrix();
        m_voicesActive.push_back( voice );
    }
    return voice;
}

SharedPtr<AudioVoice> AudioBase::TakeReleasedVoice(
    const AudioFormat& format, std::uint8_t submix, std::uint8_t flags )
{
    const ProfilerScope zone( "Audio.GetOrCreateVoice.FindReleased" );
    const auto found = std::ranges::find_if(
        m_voicesReleased, [&]( const auto& voice ) { return voice->IsCompatible( format, submix, flags ); } );
    if ( found == m_voicesReleased.end() || !( *found )->Setup( format ) )
        return nullptr;
    return Take( m_voicesReleased, found );
}

void AudioBase::ReleaseChannel( AudioSource& source )
{
    const SharedPtr<AudioVoice> voice = source.GetChannel();
    if ( !voice )
        return;
    const AudioSource* src = &source;
    VORL_ASSERT( src->GetState() != AudioSource::AUDIO_STATE_PLAYING );
    VORL_ASSERT( src->GetState() == AudioSource::AUDIO_STATE_STOPPED );
    voice->Reset();
    if ( const auto found = std::ranges::find( m_voicesActive, voice ); found != m_voicesActive.end() )
        m_voicesReleased.push_back( Take( m_voicesActive, found ) );
    source.SetChannel( nullptr );
}

} // namespace Vorl
