#include <vorl/sound/SoundSystem.h>

#include <vorl/base/EraseIf.h>
#include <vorl/component/SoundEvents.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/sound/IsAudibleSystem.h>
#include <vorl/sound/PlaySoundByName.h>
#include <vorl/sound/SoundComponents.h>
#include <vorl/sound/SoundVariables.h>
#include <vorl/sound/definition/SoundDef.h>
#include <vorl/sound/detail/SoundLog.h>
#include <vorl/world/TransformComponent.h>

namespace Vorl
{

namespace
{

using PlayState = SoundLibrary::PlayState;

const bool s_filed = FilePlainSystems<SoundSystem>();

/// In one frame, as the voices of those that stop come free only with the next: when the ears leap, some are left to
/// what plays once.
constexpr std::size_t cMostLoopsToStart = 25;

/// After so long a sound is tried again that was refused or not found.
constexpr float cRetrySeconds = 0.5f;

/// What plays counts as a little nearer than it is, or two sounds would take turns at the border.
float PreferPlaying( float distance )
{
    return distance * 0.9f - 1;
}

bool IsEndless( const SoundDef& definition )
{
    return definition.looped || definition.IsMachine() || definition.IsGenerated();
}

bool HasSamples( const SharedPtr<const SoundDef>& definition )
{
    return definition && !definition->sampleFiles.empty();
}

bool IsToldToStop( const SoundComponent& sound )
{
    const AudioSynthParameters& parameters = sound.synth_model.db;
    const auto stop = parameters.find( UtfStringView( "stop" ) );
    return stop != parameters.end() && stop->second != 0;
}

void StopPlay( SoundPlayId& id )
{
    if ( SoundLibrary* library = GetSoundLibrary(); library && id )
        library->Stop( id );
    id = 0;
}

void ForgetIfOver( const SoundLibrary& library, SoundPlayId& id )
{
    if ( id && library.GetPlayState( id ) == PlayState::Over )
        id = 0;
}

void Begin( SoundComponent& sound, SoundPlayId& id, const SoundDef& definition,
    const std::optional<Math::Vector3>& position )
{
    id = PlaySoundByName( definition.name,
        { .startTime = sound.start_time, .position = position, .parameters = sound.synth_model.db } );
    sound.synth_model.dirty = false;
}

void Announce( World& world, Entity ent )
{
    if ( !world.IsAlive( ent ) )
        return;
    const SoundSynthesizedCreatedEvent event{ { world.GetParentEntity( ent ) }, ent };
    world.SendEvent( event );
    world.SendEventTo( world.IsAlive( event.entity ) ? event.entity : ent, event );
}

} // namespace

void SoundSystem::Init( World& world )
{
    SetAccess(
        world.GetSignature<SoundComponent, EarsComponent>(), world.GetSignature<TransformComponent>() );
    world.AddListener( *this );
    m_removed.Init<SoundComponent>( world );

    SubscribeToBoth<CreateSynthesizerCmd>(
        [this]( const CreateSynthesizerCmd& command )
        {
            if ( const SoundPlayId id = PlaySoundByName( command.sound,
                     { .parameters = AudioSynthParameters(), .callback = command.buffer_callback } ) )
                m_synthesizers.push_back( id );
        } );
    SubscribeToBoth<UpdateSynthesizerParamCmd>(
        [this]( const UpdateSynthesizerParamCmd& command ) { SetParameter( command ); } );
}

void SoundSystem::SetParameter( const UpdateSynthesizerParamCmd& command )
{
    const UtfString parameter = command.param.GetString();
    if ( SoundLibrary* library = GetSoundLibrary() )
        library->SetParameter( command.sound, parameter, command.fvalue );

    // Those that begin later begin with it.
    const SharedPtr<const SoundDef> definition = FindSoundDef( command.sound );
    GetWorld().Visit<SoundComponent>(
        [&]( Entity ent, SoundComponent& sound )
        {
            const bool isNamed = sound.name == command.sound;
            const bool mayHaveDrawnIt =
                definition && !sound.name.IsEmpty() && sound.name == definition->group;
            if ( !isNamed && !mayHaveDrawnIt )
                return;
            const auto found = m_playbacks.find( ent );
            Playback* const playback = found == m_playbacks.end() ? nullptr : &found->second;
            if ( !isNamed && !( playback && playback->definition == definition ) )
                return;
            sound.synth_model.db[parameter] = command.fvalue;
            if ( playback )
                playback->wasToldToStop |= IsToldToStop( sound );
        } );
}

void SoundSystem::Deinit()
{
    GetWorld().RemoveListener( *this );
    StopAll();
    if ( SoundLibrary* library = GetSoundLibrary(); library && m_hasListeners )
        library->SetListeners( {} );
}

void SoundSystem::Update( float deltaTime )
{
    SoundLibrary* library = GetSoundLibrary();
    m_earshot.isEndless = !g_soundAudibleOnly.Get() || !GetWorld().FindSystem<IsAudibleSystem>();
    if ( library )
        UpdateListeners( *library );
    EndRemoved();
    if ( !library )
        return;
    const std::uint32_t changeCount = ResourceManager::GetChangeCount();
    m_haveFilesChanged = std::exchange( m_changeCount, changeCount ) != changeCount;
    GetWorld().Visit<SoundComponent>(
        [&]( Entity ent, SoundComponent& sound ) { UpdatePlayback( *library, ent, sound, deltaTime ); } );
    PlayNearestLoops();
    EraseIf(
        m_synthesizers, [&]( SoundPlayId id ) { return library->GetPlayState( id ) == PlayState::Over; } );

    if ( const bool prints = g_soundPrintStats.Get(); prints != std::exchange( m_printsStats, prints ) )
        library->SetSpatialDump( prints );
}

void SoundSystem::UpdateListeners( SoundLibrary& library )
{
    m_earshot.listeners.clear();
    GetWorld().Visit<EarsComponent, const TransformComponent>(
        [&]( Entity, EarsComponent& ears, const TransformComponent& place )
        {
            ears.lastPos = place.world.position;
            if ( ears.active )
                m_earshot.listeners.push_back(
                    { ears.lastPos, ears.alwaysForward ? Math::Quaternion() : place.world.GetGaze() } );
        } );
    // A world without ears leaves those of another alone.
    if ( std::exchange( m_hasListeners, !m_earshot.listeners.empty() ) || m_hasListeners )
    {
        const float head = g_soundHeadRadius.Get();
        library.SetListeners( m_earshot.listeners, { head, head + g_soundSofterSpacialRadius.Get() } );
    }
}

void SoundSystem::UpdatePlayback( SoundLibrary& library, Entity ent, SoundComponent& sound, float deltaTime )
{
    Playback& playback = m_playbacks[ent];
    if ( playback.isOver && m_haveFilesChanged && playback.definition )
    {
        TakeLatest( playback );
        playback.isOver = !IsEndless( *playback.definition );
    }
    if ( playback.isOver && sound.end_name.IsEmpty() )
        return;
    Follow( library, ent, sound, playback );
    if ( playback.isOver )
        return;

    const bool isNew = std::exchange( playback.isNew, false );
    if ( isNew )
        playback.start = PlayOnce( sound.start_name, playback.position );
    ForgetIfOver( library, playback.start );

    if ( !playback.definition && ( playback.secondsToWait -= deltaTime ) <= 0 )
    {
        playback.definition = ChooseSound( sound.name, false );
        if ( !HasSamples( playback.definition ) )
            playback.definition = nullptr;
        if ( isNew && !playback.definition )
            TellIfMissing( sound.name );
        playback.secondsToWait = cRetrySeconds;
    }
    else if ( m_haveFilesChanged && playback.definition )
        TakeLatest( playback );
    const SoundDef* definition = playback.definition.get();
    if ( definition && IsEndless( *definition ) )
        return UpdateLoop( library, ent, sound, playback );
    if ( isNew && definition && m_earshot.Reaches( *definition, m_earshot.GetDistance( playback.position ) ) )
        Begin( sound, playback.main, *definition, playback.position );
    ForgetIfOver( library, playback.main );
    playback.isOver = !playback.start && !playback.main && ( definition || sound.name.IsEmpty() );
}

/// A loop begins anew when its definition has been replaced.
void SoundSystem::TakeLatest( Playback& playback )
{
    SharedPtr<const SoundDef> latest = FindSoundDef( playback.definition->name );
    if ( !HasSamples( latest ) || latest == playback.definition )
        return;
    if ( IsEndless( *playback.definition ) )
        StopPlay( playback.main );
    playback.definition = std::move( latest );
}

void SoundSystem::Follow(
    SoundLibrary& library, Entity ent, const SoundComponent& sound, Playback& playback ) const
{
    const World& world = GetWorld();
    const auto* place = sound.is_spacial ? world.GetComponent<TransformComponent>( ent ) : nullptr;
    if ( !place || playback.position == place->world.position )
        return;
    playback.position = place->world.position;
    for ( const SoundPlayId id : { playback.start, playback.main } )
        if ( id )
            library.SetPosition( id, *playback.position );
}

void SoundSystem::UpdateLoop( SoundLibrary& library, Entity ent, SoundComponent& sound, Playback& playback )
{
    const SoundDef& definition = *playback.definition;
    const PlayState state = playback.main ? library.GetPlayState( playback.main ) : PlayState::Queued;
    if ( state == PlayState::Over )
    {
        // A generated one that had begun was told to end, by whoever plays it or by its component, which can take that
        // back. A file that cannot be read any more may be mended.
        playback.isOver = playback.hasBegun && definition.IsGenerated() && !playback.wasToldToStop;
        playback.main = 0;
        playback.definition = nullptr;
        return;
    }
    if ( state == PlayState::Begun && !std::exchange( playback.hasBegun, true ) && definition.IsGenerated() )
        GetCommandBuffer().Record( [ent]( World& world ) { Announce( world, ent ); } );
    if ( playback.main && definition.IsGenerated() && std::exchange( sound.synth_model.dirty, false ) )
    {
        playback.wasToldToStop |= IsToldToStop( sound );
        for ( const auto& [parameter, value] : sound.synth_model.db )
            library.SetParameter( playback.main, parameter, value );
    }
    if ( !playback.main && definition.IsGenerated() && IsToldToStop( sound ) )
        return;

    float distance = m_earshot.GetDistance( playback.position );
    if ( playback.main )
        distance = PreferPlaying( distance );
    if ( m_earshot.Reaches( definition, distance ) )
        m_loops.push_back( { distance, &playback, &sound } );
    else
        StopPlay( playback.main );
}

void SoundSystem::PlayNearestLoops()
{
    std::ranges::sort( m_loops, {}, &Loop::distance );
    for ( Loop& loop : m_loops )
        if ( !m_room.Take( *loop.playback->definition ) )
        {
            StopPlay( loop.playback->main );
            loop.playback = nullptr;
        }
    std::size_t started = 0;
    for ( const auto& [distance, playback, sound] : m_loops )
        if ( playback && !playback->main && started++ < cMostLoopsToStart )
        {
            playback->hasBegun = playback->wasToldToStop = false;
            Begin( *sound, playback->main, *playback->definition, playback->position );
            if ( !playback->main )
                playback->definition = nullptr;
        }
    m_loops.clear();
    m_room.Clear();
}

// Reports name the blueprint only while it is being spawned.
void SoundSystem::OnEntitySpawned( World& world, Entity ent )
{
    if ( const auto* sound = GetSoundLibrary() ? world.GetComponent<const SoundComponent>( ent ) : nullptr )
    {
        TellIfMissing( sound->name, " under `name`" );
        TellIfMissing( sound->start_name, " under `start_name`" );
        TellIfMissing( sound->end_name, " under `end_name`" );
    }
}

/// Once for each blueprint, and for what comes without one.
void SoundSystem::TellIfMissing( IdString name, const char* key )
{
    const SharedPtr<const SoundDef> definition = FindSoundDef( name );
    if ( name.IsEmpty() || ( definition ? HasSamples( definition ) : !FindSoundsOfGroup( name ).empty() ) )
        return;
    const ReadingScope* const blueprint = ReadingScope::GetInnermost();
    const Message place( blueprint ? blueprint->GetText() : "", name.GetString() );
    const bool isNew = m_missing.insert( StringHash( place.View() ) ).second;
    m_missing.insert( name.GetStringHash() );
    if ( isNew )
        SoundLog( "Sound definition not found or empty: ", name.GetString(), key );
}

SoundPlayId SoundSystem::PlayOnce( IdString name, const std::optional<Math::Vector3>& position )
{
    SoundLibrary* library = GetSoundLibrary();
    SharedPtr<const SoundDef> definition = library ? ChooseSound( name, false ) : nullptr;
    if ( library && !definition )
        TellIfMissing( name );
    if ( !definition || !m_earshot.Reaches( *definition, m_earshot.GetDistance( position ) ) )
        return 0;
    if ( definition->looped || definition->IsMachine() )
    {
        // Nobody would end it.
        const auto once = MakeShared<SoundDef>( *definition );
        once->looped = false;
        once->soundMachineValue = 0;
        definition = once;
    }
    return library->Play(
        definition, { .group = FindSoundGroup( definition->group ), .position = position } );
}

void SoundSystem::EndRemoved()
{
    m_removed.Flush<SoundComponent>( [this]( Entity ent, const SoundComponent* last ) { End( ent, last ); } );
}

void SoundSystem::End( Entity ent, const SoundComponent* sound )
{
    const auto found = m_playbacks.find( ent );
    if ( found == m_playbacks.end() )
        return;
    Playback& playback = found->second;
    StopPlay( playback.main );
    if ( sound )
        PlayOnce( sound->end_name, playback.position );
    m_playbacks.erase( found );
}

void SoundSystem::StopAll()
{
    for ( auto& [ent, playback] : m_playbacks )
    {
        StopPlay( playback.start );
        StopPlay( playback.main );
    }
    for ( SoundPlayId& id : m_synthesizers )
        StopPlay( id );
    m_playbacks.clear();
    m_synthesizers.clear();
}

using ParametersByEntity = FlatMap<Entity, AudioSynthParameters>;

void SoundSystem::Save( SerializationArchive& archive )
{
    EndRemoved();
    Vector<Entity> begun;
    for ( const auto& [ent, playback] : m_playbacks )
        begun.push_back( ent );
    std::ranges::sort( begun );
    archive.Serialize( "begun", begun );

    ParametersByEntity parameters;
    GetWorld().Visit<SoundComponent>(
        [&]( Entity ent, const SoundComponent& sound )
        {
            if ( !sound.synth_model.db.empty() )
                parameters[ent] = sound.synth_model.db;
        } );
    archive.Serialize( "synth_parameters", parameters );
}

void SoundSystem::Load( SerializationArchive& archive )
{
    Vector<Entity> begun;
    ParametersByEntity parameters;
    archive.Serialize( "begun", begun );
    archive.Serialize( "synth_parameters", parameters );
    for ( const auto& [ent, values] : parameters )
        if ( auto* const sound = GetWorld().GetComponent<SoundComponent>( ent ) )
            sound->synth_model.db = values;
    for ( const Entity ent : begun )
        if ( GetWorld().GetComponent<const SoundComponent>( ent ) )
            m_playbacks[ent].isNew = false;
}

} // namespace Vorl
