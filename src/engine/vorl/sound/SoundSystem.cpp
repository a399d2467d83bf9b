#include <vorl/sound/SoundSystem.h>

#include <vorl/base/EraseIf.h>
#include <vorl/component/SoundEvents.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/sound/IsAudibleSystem.h>
#include <vorl/sound/PlaySoundByName.h>
#include <vorl/sound/SoundComponents.h>
#include <vorl/sound/SoundVariables.h>
#include <vorl/sound/definition/SoundDef.h>
#include <vorl/world/TransformComponent.h>

namespace Vorl
{

namespace
{

using PlayState = SoundLibrary::PlayState;

const bool s_filed = FilePlainSystems<SoundSystem>();

void StopPlay( SoundPlayId& id )
{
    if ( SoundLibrary* library = GetSoundLibrary(); library && id )
        library->Stop( id );
    id = 0;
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
    SetAccess( world.GetSignature<SoundComponent, EarsComponent>(),
        world.GetSignature<TransformComponent, IsAudibleComponent>() );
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
        []( const UpdateSynthesizerParamCmd& command )
        {
            if ( SoundLibrary* library = GetSoundLibrary() )
                library->SetParameter( command.sound, command.param.GetString(), command.fvalue );
        } );
}

void SoundSystem::CollectDependencies( SystemScheduler& scheduler, Vector<System*> after )
{
    System* marker = GetWorld().FindSystem<IsAudibleSystem>();
    m_hasMarks = marker != nullptr;
    if ( marker )
        after.push_back( marker );
    System::CollectDependencies( scheduler, std::move( after ) );
}

void SoundSystem::Deinit()
{
    GetWorld().RemoveListener( *this );
    StopAll();
    if ( SoundLibrary* library = GetSoundLibrary(); library && m_hasListeners )
        library->SetListeners( {} );
}

void SoundSystem::Update( float )
{
    SoundLibrary* library = GetSoundLibrary();
    if ( library )
        UpdateListeners( *library );
    EndRemoved();
    if ( !library )
        return;
    GetWorld().Visit<SoundComponent>(
        [&]( Entity ent, SoundComponent& sound ) { UpdatePlayback( *library, ent, sound ); } );
    EraseIf(
        m_synthesizers, [&]( SoundPlayId id ) { return library->GetPlayState( id ) == PlayState::Over; } );

    if ( const bool prints = g_soundPrintStats.Get(); prints != std::exchange( m_printsStats, prints ) )
        library->SetSpatialDump( prints );
}

void SoundSystem::UpdateListeners( SoundLibrary& library )
{
    AudioListeners listeners;
    GetWorld().Visit<EarsComponent, const TransformComponent>(
        [&]( Entity, EarsComponent& ears, const TransformComponent& place )
        {
            ears.lastPos = place.world.position;
            if ( ears.active )
                listeners.push_back(
                    { ears.lastPos, ears.alwaysForward ? Math::Quaternion() : place.world.orientation } );
        } );
    // A world without ears leaves those of another alone.
    if ( std::exchange( m_hasListeners, !listeners.empty() ) || m_hasListeners )
    {
        const float head = g_soundHeadRadius.Get();
        library.SetListeners( listeners, { head, head + g_soundSofterSpacialRadius.Get() } );
    }
}

void SoundSystem::UpdatePlayback( SoundLibrary& library, Entity ent, SoundComponent& sound )
{
    const World& world = GetWorld();
    Playback& playback = m_playbacks[ent];
    const auto* place = sound.is_spacial ? world.GetComponent<TransformComponent>( ent ) : nullptr;
    if ( place && playback.position != place->world.position )
    {
        playback.position = place->world.position;
        for ( const SoundPlayId id : { playback.start, playback.main } )
            if ( id )
                library.SetPosition( id, *playback.position );
    }

    const bool isAudible = !place || !m_hasMarks || !g_soundAudibleOnly.Get() ||
                           world.GetEntitySignature( ent ).Test( world.GetComponentId<IsAudibleComponent>() );
    if ( !isAudible )
    {
        StopPlay( playback.start );
        StopPlay( playback.main );
    }
    else if ( !playback.isAudible )
        Begin( playback, sound );
    else if ( playback.main && playback.isGenerated )
        Steer( library, ent, playback, sound );
    playback.isAudible = isAudible;
    playback.isNew = false;
}

void SoundSystem::Begin( Playback& playback, SoundComponent& sound )
{
    if ( playback.isNew )
        playback.start = PlaySoundByName( sound.start_name, { .position = playback.position } );
    const SharedPtr<const SoundDef> definition = ChooseSound( sound.name );
    if ( !definition )
        return;
    playback.isGenerated = playback.awaitsAnnouncement = definition->IsGenerated();
    const bool isEndless = definition->looped || definition->IsMachine() || definition->IsGenerated();
    if ( !playback.isNew && !isEndless )
        return;
    playback.main = PlaySoundByName( definition->name, { .startTime = sound.start_time,
                                                           .position = playback.position,
                                                           .parameters = sound.synth_model.db } );
    sound.synth_model.dirty = false;
}

void SoundSystem::Steer( SoundLibrary& library, Entity ent, Playback& playback, SoundComponent& sound )
{
    if ( std::exchange( sound.synth_model.dirty, false ) )
        for ( const auto& [parameter, value] : sound.synth_model.db )
            library.SetParameter( playback.main, parameter, value );
    if ( !playback.awaitsAnnouncement )
        return;
    const PlayState state = library.GetPlayState( playback.main );
    playback.awaitsAnnouncement = state == PlayState::Queued;
    if ( state == PlayState::Begun )
        GetCommandBuffer().Record( [ent]( World& world ) { Announce( world, ent ); } );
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
    if ( sound && playback.isAudible )
        PlaySoundByName( sound->end_name, { .position = playback.position } );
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

void SoundSystem::Save( SerializationArchive& archive )
{
    EndRemoved();
    Vector<Entity> begun;
    for ( const auto& [ent, playback] : m_playbacks )
        begun.push_back( ent );
    std::ranges::sort( begun );
    archive.Serialize( "begun", begun );
}

void SoundSystem::Load( SerializationArchive& archive )
{
    Vector<Entity> begun;
    archive.Serialize( "begun", begun );
    for ( const Entity ent : begun )
        if ( GetWorld().GetComponent<const SoundComponent>( ent ) )
            m_playbacks[ent].isNew = false;
}

} // namespace Vorl
