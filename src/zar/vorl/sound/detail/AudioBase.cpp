#include <vorl/sound/detail/AudioBase.h>

#include <thread>

#include <vorl/perf/ProfilerScope.h>
#include <vorl/sound/AudioSource.h>
#include <vorl/sound/detail/AudioLoader.h>
#include <vorl/sound/detail/AudioLoaderStream.h>
#include <vorl/sound/detail/DistanceCurve.h>
#include <vorl/sound/detail/SoundLog.h>

namespace Vorl
{

namespace
{

constexpr int cLongestWaitMilliseconds = 1000;

} // namespace

AudioBase::AudioBase( Vfs* vfs, std::uint16_t maxVoiceCount )
    : m_vfs( vfs )
    , m_maxVoiceCount( maxVoiceCount )
{
    m_voicesActive.reserve( maxVoiceCount );
    m_voicesReleased.reserve( maxVoiceCount );
    m_sounds.reserve( maxVoiceCount );
    m_streams.reserve( maxVoiceCount );
}

AudioBase::~AudioBase() = default;

std::int32_t AudioBase::Initialize( const AudioInitDesc& desc )
{
    m_loader = MakeUnique<AudioLoader>( m_vfs, desc.soundEnabled );
    return 0;
}

void AudioBase::OnTick( float seconds )
{
    if ( m_loader )
        m_loader->ProcessQueue();
    UpdateSources( m_streams, seconds );
    UpdateSources( m_sounds, seconds );
    RemoveDeadEmitters();
    m_mixModifiers.Update( seconds );

    ReportProfilerValue( "audio_stream_count", float( m_streams.size() ), 1 );
    ReportProfilerValue( "audio_emitter_count", float( m_emitters.size() ), 1 );
    ReportProfilerValue( "audio_total_voice_count", float( m_voicesActive.size() ), 1 );
    ReportProfilerValue( "audio_released_voice_count", float( m_voicesReleased.size() ), 1 );
}

void AudioBase::UpdateSources( Sources& sources, float seconds )
{
    // By place: a source's callbacks may play others.
    for ( std::size_t i = 0; i < sources.size(); )
    {
        AudioSource& source = *sources[i];
        source.Update( seconds );
        if ( !source.IsStopped() )
        {
            ++i;
            continue;
        }
        ReleaseChannel( source );
        sources[i].swap( sources.back() );
        sources.pop_back();
    }
}

void AudioBase::Shutdown()
{
    SoundLog( "Audio shutdown starts..." );
    for ( const Sources& sources : { m_sounds, m_streams } )
        for ( const SharedPtr<AudioSource>& source : sources )
            Stop( source );

    const auto areOver = [this] { return ReleaseAllSources( false ) == ReleaseResult::Released; };
    if ( const std::optional<int> milliseconds = WaitForSounds( areOver, 1 ) )
        SoundLog( "Audio shutdown finished successfully in ~", *milliseconds, "ms" );
    else
    {
        SoundLog( "Waiting for sound engine... 0..." );
        SoundLog( "Warning: audio shutdown timed out!" );
        ReleaseAllSources( true );
    }
    m_voicesActive.clear();
    m_voicesReleased.clear();
}

std::optional<int> AudioBase::WaitForSounds( const std::function<bool()>& areOver, float tickSeconds )
{
    for ( int waited = 0; waited < cLongestWaitMilliseconds; ++waited )
    {
        if ( areOver() )
            return waited;
        std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
        OnTick( tickSeconds );
    }
    return std::nullopt;
}

AudioAbstract::ReleaseResult AudioBase::ReleaseAllSources( bool force )
{
    if ( !force )
    {
        if ( !std::ranges::all_of( m_sounds, &AudioSource::IsStopped ) ||
             !std::ranges::all_of( m_streams, &AudioSource::IsStopped ) )
            return ReleaseResult::SourcesPlay;
        if ( !m_voicesActive.empty() )
            return ReleaseResult::VoicesAreActive;
    }
    for ( Sources* sources : { &m_streams, &m_sounds } )
        while ( !sources->empty() )
        {
            const SharedPtr<AudioSource> source = std::move( sources->back() );
            sources->pop_back();
            DestroySource( source );
        }
    m_emitters.clear();
    return ReleaseResult::Released;
}

void AudioBase::DestroySource( const SharedPtr<AudioSource>& source )
{
    if ( !source->IsStopped() )
    {
        VORL_ASSERT( source->GetState() == AudioSource::AUDIO_STATE_STOPPING );
        SoundLog( "Error: destroying not-stopped sound source: ", source->GetDefinition().name.GetString() );
        source->Halt();
    }
    ReleaseChannel( *source );
    source->SetStream( nullptr );
}

AudioAbstract::PlayResult AudioBase::Play(
    const SharedPtr<AudioSource>& src, std::uint8_t submix, std::uint8_t voiceFlags, float startTime )
{
    if ( !src )
        return PlayResult::Failed;
    VORL_ASSERT( src->GetState() == AudioSource::AUDIO_STATE_STOPPED );

    Sources& sources = src->IsStreaming() ? m_streams : m_sounds;
    // One that has kept its voice may have stopped since the last tick, and is still listed then.
    const bool isListed = src->IsChannelAssigned() && std::ranges::find( sources, src ) != sources.end();
    if ( !src->IsChannelAssigned() )
    {
        if ( GetFreeVoiceCount() == 0 )
            return PlayResult::NoFreeVoice;
        if ( !AssignChannel( *src, submix, voiceFlags ) )
            return PlayResult::Failed;
    }
    if ( !isListed )
        sources.push_back( src );
    src->SetStartTime( startTime );
    src->DoAction( AudioSource::AUDIO_ACTION_PLAY );
    return src->IsStopped() ? PlayResult::StoppedAtOnce : PlayResult::Started;
}

void AudioBase::Stop( const SharedPtr<AudioSource>& source )
{
    if ( source )
        source->DoAction( AudioSource::AUDIO_ACTION_STOP );
}

void AudioBase::Pause( const SharedPtr<AudioSource>& source )
{
    if ( source )
        source->DoAction( AudioSource::AUDIO_ACTION_PAUSE );
}

AudioAbstract::ResumeResult AudioBase::Resume( const SharedPtr<AudioSource>& source )
{
    if ( source->IsChannelAssigned() )
    {
        source->DoAction( AudioSource::AUDIO_ACTION_PLAY );
        return ResumeResult::Resumed;
    }
    if ( source->IsStopped() )
        return ResumeResult::WasStopped;
    SoundLog( "WARNING: Resumming source with no voice(channel) assigned!\nSource will be stopped." );
    Stop( source );
    return ResumeResult::StoppedForLackOfVoice;
}

void AudioBase::ResumePausedSounds( bool resume )
{
    for ( const SharedPtr<AudioSource>& source : m_sounds )
        if ( resume && source->GetState() == AudioSource::AUDIO_STATE_PAUSED )
            source->DoAction( AudioSource::AUDIO_ACTION_PLAY );
}

} // namespace Vorl
