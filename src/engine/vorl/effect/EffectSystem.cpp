#include <vorl/effect/EffectSystem.h>

#include <vorl/base/EraseIf.h>
#include <vorl/component/EffectRequests.h>
#include <vorl/effect/EffectComponents.h>
#include <vorl/effect/Upright.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>

// The system's queues. What is done when a request is due stands in EffectSpawning.cpp.

namespace Vorl
{

void EffectSystem::Init( World& world )
{
    SetAccess( world.GetSignature<EffectComponent, TransformComponent>(),
        world.GetSignature<ParentComponent, SkeletonComponent>() );
    m_goneEffects.Init<EffectReferenceComponent>( world );
    m_newOwners.Init<EffectDesc>( world );
    m_describedOwners.Connect(
        GetName(), world, world.GetComponentId<EffectDesc>(), &ComponentManagerBase::m_createdCallbacks,
        [this]( Entity owner, void* ) { NoteDescription( owner ); }, [] {} );
    m_leavingOwners.Connect(
        GetName(), world, world.GetComponentId<EffectDesc>(), &ComponentManagerBase::m_removedCallbacks,
        [this]( Entity owner, void* )
        {
            SettleRequests( owner );
            SettlePlaces( owner );
        },
        [this] { ForgetRequests(); } );
    SubscribeToRequests();
}

void EffectSystem::SubscribeToRequests()
{
    SubscribeToBoth<SpawnEffectGroupRequest>(
        [this]( const auto& request ) {
            Enqueue( { RequestType::Spawn, request.delay, request.entity, request.group } );
        } );
    SubscribeToBoth<AttachEffectGroupRequest>(
        [this]( const auto& request ) {
            Enqueue( { RequestType::Attach, request.delay, request.entity, request.group } );
        } );
    SubscribeToBoth<RemoveEffectsByGroupRequest>(
        [this]( const auto& request ) {
            Enqueue( { RequestType::RemoveGroup, request.delay, request.entity, request.group } );
        } );
    SubscribeToBoth<SpawnEffectGroupWithTransformRequest>(
        [this]( const auto& request ) {
            Enqueue(
                { RequestType::Spawn, 0, request.entity, request.group, {}, cInWorld, request.transform } );
        } );
    SubscribeToBoth<RemoveEffectRequest>(
        [this]( const RemoveEffectRequest& request )
        {
            // Removals are worked off before the groups, so one that comes later has to queue up behind them.
            if ( m_groupRequests.empty() )
                m_removeRequests.push_back(
                    { RequestType::Remove, request.entity, request.blueprint, request.attachment } );
            else
                Enqueue( { RequestType::RemoveGroup, 0, request.entity, {}, request.blueprint,
                    request.attachment } );
        } );
}

void EffectSystem::Enqueue( const EffectGroupRequest& request )
{
    ( request.delay > 0 ? m_delayedGroupRequests : m_groupRequests ).push_back( request );
}

void EffectSystem::ForgetRequests()
{
    m_spawnRequests.clear();
    m_leftBehind = {};
    m_removeRequests.clear();
    m_cleanUpRequests.clear();
    m_groupRequests.clear();
    m_delayedGroupRequests.clear();
}

void EffectSystem::NoteDescription( Entity owner )
{
    EffectComponent* const list = GetWorld().GetComponent<EffectComponent>( owner );
    if ( list && std::exchange( list->hasMetDescription, true ) )
        m_removeRequests.push_back( { RequestType::Restart, owner } );
}

void EffectSystem::Update( float deltaTime )
{
    CleanUp();
    TurnEffectsUpright( GetWorld() );

    Vector<Entity> newcomers;
    m_newOwners.Flush( [&]( Entity ent ) { newcomers.push_back( ent ); } );
    if ( CountDown( deltaTime ) || !newcomers.empty() )
        GetCommandBuffer().Record(
            [this, newcomers = std::move( newcomers )]( World& ) { WorkOff( newcomers ); } );
}

bool EffectSystem::CountDown( float deltaTime )
{
    const World& world = GetWorld();
    const std::size_t firstDue = m_groupRequests.size();
    for ( EffectGroupRequest& request : m_delayedGroupRequests )
        if ( !( ( request.delay -= deltaTime ) > 0 ) )
            m_groupRequests.push_back( request );
    EraseIf( m_delayedGroupRequests, [&]( const EffectGroupRequest& request )
        { return !( request.delay > 0 ) || !world.IsAlive( request.entity ); } );
    // However long the frame was, the one that was due first comes first.
    std::stable_sort( m_groupRequests.begin() + firstDue, m_groupRequests.end(),
        []( const auto& left, const auto& right ) { return left.delay < right.delay; } );

    DropWaiting( [&]( const SpawnOrAttachEffectRequest& request )
        { return request.attachment != cInWorld && !world.IsAlive( request.parent ); } );
    bool isEffectDue = false;
    for ( SpawnOrAttachEffectRequest& request : m_spawnRequests )
        isEffectDue |= !( ( request.delay -= deltaTime ) > 0 );
    return isEffectDue || !m_groupRequests.empty() || !m_removeRequests.empty();
}

void EffectSystem::WorkOff( const Vector<Entity>& newcomers )
{
    for ( const Entity ent : newcomers )
        StartEntity( ent );
    for ( const RemoveOrDetachEffectRequest& request : std::exchange( m_removeRequests, {} ) )
        if ( request.type == RequestType::Detach )
            DetachEffects( request );
        else
        {
            for ( const Entity effect : EndEffects( request ) )
                GetWorld().RemoveEntity( effect );
            if ( request.type == RequestType::Restart )
                ScheduleStart( request.parent );
        }
    for ( const EffectGroupRequest& request : std::exchange( m_groupRequests, {} ) )
        HandleGroupRequest( request );

    const auto isDue = []( const SpawnOrAttachEffectRequest& request ) { return !( request.delay > 0 ); };
    Vector<SpawnOrAttachEffectRequest> due;
    std::ranges::copy_if( m_spawnRequests, std::back_inserter( due ), isDue );
    DropWaiting( isDue );
    for ( const SpawnOrAttachEffectRequest& request : due )
        SpawnEffect( request );
    CleanUp();
}

void EffectSystem::NoteGoneEffects()
{
    m_goneEffects.Flush<EffectReferenceComponent>(
        [this]( Entity effect, const EffectReferenceComponent* last )
        {
            if ( last )
                m_cleanUpRequests.push_back( { last->owner, effect } );
        } );
}

void EffectSystem::CleanUp()
{
    NoteGoneEffects();
    World& world = GetWorld();
    for ( const EffectCleanUpRequest& request : m_cleanUpRequests )
        if ( EffectComponent* const list = world.IsAlive( request.parent )
                                               ? world.GetComponent<EffectComponent>( request.parent )
                                               : nullptr )
            EraseIf( list->effects,
                [&]( const EffectInstance& effect ) { return effect.entity == request.effect; } );
    m_cleanUpRequests.clear();
}

void EffectSystem::Load( SerializationArchive& archive )
{
    m_leftBehind = {};
    archive.SerializeFields( *GetTypeRegistry().GetType<EffectSystem>(), this );
}

void EffectSystem::Save( SerializationArchive& archive )
{
    NoteGoneEffects(); // the observer's copies, which name the owners, are not stored
    archive.SerializeFields( *GetTypeRegistry().GetType<EffectSystem>(), this );
}

} // namespace Vorl
