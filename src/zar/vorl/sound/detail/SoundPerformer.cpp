#include <vorl/sound/detail/SoundPerformer.h>

#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/sound/AudioAbstract.h>
#include <vorl/sound/MixModifiers.h>
#include <vorl/sound/detail/AudioEmitter.h>
#include <vorl/sound/detail/AudioVoice.h>
#include <vorl/sound/detail/DistanceCurve.h>
#include <vorl/sound/detail/SoundLog.h>
#include <vorl/sound/detail/SpatialMix.h>

namespace Vorl
{

using PlayState = SoundLibrary::PlayState;

SoundPerformer::SoundPerformer( AudioAbstract& audio )
    : audio( audio )
    , manager( audio )
    , musicPlayer( manager, audio )
{
}

SoundPlayId SoundPerformer::EnqueuePlay( SharedPtr<const SoundDef> definition, SoundPlayOptions options )
{
    const std::lock_guard lock( m_mutex );
    m_states[++m_lastPlayId] = PlayState::Queued;
    m_commands.push_back( PlayCmd{ m_lastPlayId, std::move( definition ), std::move( options ) } );
    return m_lastPlayId;
}

void SoundPerformer::Enqueue( SoundCommand command )
{
    const std::lock_guard lock( m_mutex );
    m_commands.push_back( std::move( command ) );
}

PlayState SoundPerformer::GetPlayState( SoundPlayId id ) const
{
    const std::lock_guard lock( m_mutex );
    const auto found = m_states.find( id );
    return found == m_states.end() ? PlayState::Over : found->second;
}

void SoundPerformer::Update( float seconds )
{
    // What has ended is forgotten first, so that it is neither resumed nor counted against a limit.
    {
        const ProfilerScope zone( "AudioManager" );
        manager.Update( seconds );
    }
    {
        const ProfilerScope zone( "SoundLibrary" );
        ForgetStopped();
        {
            const std::lock_guard lock( m_mutex );
            m_performing.swap( m_commands );
        }
        for ( const SoundCommand& command : m_performing )
            std::visit( [this]( const auto& one ) { Perform( one ); }, command );
        m_performing.clear();
    }
    const ProfilerScope zone( "MusicPlayer" );
    musicPlayer.Update( seconds );
}

void SoundPerformer::ForgetStopped()
{
    for ( auto entry = m_instances.begin(); entry != m_instances.end(); )
    {
        if ( !entry->second.source->IsStopped() )
        {
            ++entry;
            continue;
        }
        const SoundPlayId id = entry->first;
        entry = m_instances.erase( entry );
        const std::lock_guard lock( m_mutex );
        m_states.erase( id );
    }
}

SoundPerformer::Instance* SoundPerformer::Find( SoundPlayId id )
{
    const auto found = m_instances.find( id );
    return found == m_instances.end() || found->second.source->IsStopped() ? nullptr : &found->second;
}

void SoundPerformer::Perform( const PlayCmd& command )
{
    Instance instance{ MakeSource( command ) };
    const bool hasBegun = instance.source && Start( instance, command.options );
    if ( hasBegun )
        m_instances[command.id] = std::move( instance );

    const std::lock_guard lock( m_mutex );
    if ( hasBegun )
        m_states[command.id] = PlayState::Begun;
    else
        m_states.erase( command.id );
}

SharedPtr<AudioSource> SoundPerformer::MakeSource( const PlayCmd& command )
{
    const auto& [id, definition, options] = command;
    if ( audio.GetFreeVoiceCount() == 0 )
        return nullptr;
    if ( !definition || ( definition->sampleFiles.empty() && !options.callback ) )
    {
        SoundLog( "Sound definition not found or empty: ", definition ? definition->name.GetString() : "" );
        return nullptr;
    }
    const ReadingScope scope( "sound ", definition->name.GetString() );
    const std::uint32_t limit = options.group ? options.group->maximumInstanceCount : 0;
    if ( limit != 0 && manager.GetGroupSourceCount( definition->group ) >= limit )
        return nullptr;
    if ( options.parameters || options.callback )
        return manager.CreateSource(
            definition, options.parameters.value_or( AudioSynthParameters() ), options.callback );
    return manager.CreateSourceCopy( definition, definition->PickEntry() );
}

bool SoundPerformer::Start( Instance& instance, const SoundPlayOptions& options )
{
    const std::uint8_t submix =
        options.group ? audio.GetSubmixIndex( options.group->submix ) : SoundLibrary::s_effectsSubmix;
    if ( options.position && !Place( instance, *options.position, submix ) )
        return false;
    return audio.Play( instance.source, submix, 0, options.startTime ) == AudioAbstract::PlayResult::Started;
}

bool SoundPerformer::Place( Instance& instance, const Math::Vector3& position, std::uint8_t submix )
{
    AudioSource& source = *instance.source;
    std::uint32_t emitterId;
    instance.emitter = audio.AddEmitter( emitterId );
    if ( !instance.emitter )
        return false;
    // It has this one source, and goes with it.
    *instance.emitter = { .position = position,
        .sources = { instance.source },
        .distanceCurve = audio.GetDistanceCurveFactory()->GetCurve( source.GetDistanceCurveId() ),
        .released = true };
    if ( !audio.AssignChannel( source, submix, AudioVoice::cPlaced ) )
        return false;
    // Exactly at the only ears it has no direction, and keeps these.
    const SpatialMix& mix = audio.GetSpatialMix();
    source.GetChannel()->SetSpeakerGains(
        mix.listeners.empty() ? SpatialMix::Gains() : mix.ComputeOverheadGains() );
    audio.Sync3dSource( *instance.emitter, source );
    return true;
}

void SoundPerformer::Perform( const SourceActionCmd& command )
{
    Instance* instance = Find( command.id );
    if ( !instance )
        return;
    instance->source->DoAction( command.action );
    // A sound that takes over from this one finds its place in the limits free.
    if ( instance->source->IsStopped() )
        manager.Update( 0 );
}

void SoundPerformer::Perform( const SetVolumeCmd& command )
{
    if ( Instance* instance = Find( command.id ) )
        instance->source->SetVolume( instance->source->GetDefinition().volume * command.volume );
}

void SoundPerformer::Perform( const SetPositionCmd& command )
{
    if ( Instance* instance = Find( command.id ); instance && instance->emitter )
        instance->emitter->position = command.position;
}

void SoundPerformer::Perform( const SetParameterCmd& command )
{
    const auto steer = [&]( const Instance& instance )
    {
        if ( AudioBufferCallbackAbstract* callback = instance.source->GetBufferCallback() )
            callback->SetParameter( command.parameter, command.value );
    };
    if ( const IdString* sound = std::get_if<IdString>( &command.target ) )
    {
        for ( const auto& [id, instance] : m_instances )
            if ( instance.source->GetDefinition().name == *sound )
                steer( instance );
    }
    else if ( const Instance* instance = Find( std::get<SoundPlayId>( command.target ) ) )
        steer( *instance );
}

void SoundPerformer::Perform( const SetListenersCmd& command )
{
    audio.GetSpatialMix().listeners = command.listeners;
    audio.GetSpatialMix().nearField = command.nearField;
}

void SoundPerformer::Perform( const SetSpatialDumpCmd& command )
{
    audio.SetSpatialDump( command.enabled );
}

void SoundPerformer::Perform( const StartMixModifierCmd& command )
{
    VORL_ASSERT( command.definition );
    if ( command.definition )
        audio.GetMixModifiers().StartModifier( command.handle, *command.definition, command.fadeTime );
}

void SoundPerformer::Perform( const StopMixModifierCmd& command )
{
    audio.GetMixModifiers().StopModifier( command.handle, command.fadeTime );
}

void SoundPerformer::Perform( const PrecacheCmd& command )
{
    const bool canEverPlay = audio.GetFreeVoiceCount() + audio.GetActiveVoiceCount() != 0;
    if ( command.definition && canEverPlay )
        manager.Precache( *command.definition );
}

} // namespace Vorl
