#include <vorl/trigger/TriggerSystem.h>

#include <algorithm>
#include <bit>

#include <vorl/component/IdComponent.h>
#include <vorl/component/TeamComponents.h>
#include <vorl/component/TriggerEvents.h>
#include <vorl/component/TypeComponent.h>
#include <vorl/physics/PhysicsBatchQuery.h>
#include <vorl/physics/PhysicsComponent.h>
#include <vorl/physics/PhysicsSystem.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/trigger/TriggerComponent.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/RunInParallel.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

static constexpr std::size_t cTriggersPerShare = 32;

static bool CanSee( const SharedPtr<const PhysicsShape>& shape )
{
    return shape && HasRoom( *shape );
}

void TriggerSystem::Init( World& world )
{
    SetAccess( world.GetSignature<TriggerComponent>(),
        world.GetSignature<TransformComponent, ParentComponent, PhysicsComponent, IdComponent, TeamComponent,
            TypeComponent>() );
}

void TriggerSystem::Deinit()
{
    for ( Share& share : m_shares )
        ReleaseBatch( share );
}

void TriggerSystem::ReleaseBatch( Share& share ) const
{
    if ( share.batch )
        m_physics->GetScene().ReleaseBatchQuery( std::exchange( share.batch, nullptr ) );
}

void TriggerSystem::Update( float )
{
    World& world = GetWorld();
    if ( !m_physics )
        m_physics = world.FindSystem<PhysicsSystem>(); // without it there are no bodies to see

    m_entries.clear();
    world.Visit<TriggerComponent>(
        [&]( Entity ent, TriggerComponent& trigger ) {
            m_entries.push_back( { ent, &trigger } );
        } );

    const std::size_t shareCount = ( m_entries.size() + cTriggersPerShare - 1 ) / cTriggersPerShare;
    m_shares.resize( std::max( m_shares.size(), shareCount ) );
    RunInParallel( shareCount,
        [&]( std::size_t index )
        {
            const std::size_t first = index * cTriggersPerShare;
            m_shares[index].entries = {
                m_entries.data() + first, std::min( cTriggersPerShare, m_entries.size() - first ) };
            Look( m_shares[index] );
        } );
    for ( const Share& share : std::span( m_shares.data(), shareCount ) )
        for ( const Change& change : share.changes )
            CarryOut( change );
}

void TriggerSystem::Look( Share& share ) const
{
    const World& world = GetWorld();
    for ( Entry& entry : share.entries )
    {
        const TriggerComponent& trigger = *entry.trigger;
        const auto* const transform = world.GetComponent<const TransformComponent>( entry.ent );
        if ( m_physics && transform && trigger.enabled && trigger.collision &&
             transform->world.scale.x * transform->world.scale.y * transform->world.scale.z != 0 )
        {
            entry.place = &transform->world;
            entry.queryCount = std::uint32_t( std::ranges::count_if( trigger.shapes, &CanSee ) );
        }
    }
    share.changes.clear();
    std::span<const PhysicsQueryResult> results = FindOverlaps( share );
    for ( const Entry& entry : share.entries )
    {
        const std::size_t count = std::min<std::size_t>( entry.queryCount, results.size() );
        FindVisitors( entry, results.first( count ), share );
        results = results.subspan( count );
    }
}

std::span<const PhysicsQueryResult> TriggerSystem::FindOverlaps( Share& share ) const
{
    PhysicsBatchQuery*& batch = share.batch;
    Room& room = share.room;
    std::uint32_t queryCount = 0;
    for ( const Entry& entry : share.entries )
        queryCount += entry.queryCount;
    if ( queryCount == 0 )
        return {};
    if ( queryCount > room.queries )
    {
        room.queries = std::bit_ceil( queryCount );
        room.hits = std::max( room.hits, room.queries * 4 );
        ReleaseBatch( share );
    }
    for ( ;; )
    {
        if ( !batch )
            batch =
                m_physics->GetScene().CreateBatchQuery( room.queries, room.hits, PhysicsQueryKind::Overlap );
        for ( const auto& [ent, trigger, place, count] : share.entries )
            for ( const SharedPtr<const PhysicsShape>& shape : trigger->shapes )
                if ( place && CanSee( shape ) )
                    batch->OverlapTransformed(
                        *shape, *place, room.hitsPerQuery, MakeQueryFilter( trigger->collision ), nullptr );
        batch->Execute();
        if ( !batch->HasDroppedHits() )
            return { batch->GetResults(), queryCount };

        if ( std::ranges::any_of( std::span( batch->GetResults(), queryCount ),
                 [&]( const PhysicsQueryResult& result )
                 { return result.hasDroppedHits && result.count >= room.hitsPerQuery; } ) )
            room.hitsPerQuery *= 4;
        else
        {
            room.hits *= 4;
            ReleaseBatch( share );
        }
    }
}

void TriggerSystem::FindVisitors(
    const Entry& entry, std::span<const PhysicsQueryResult> results, Share& share ) const
{
    const World& world = GetWorld();
    const TriggerComponent& trigger = *entry.trigger;
    const Entity parent =
        trigger.owner == TriggerOwner::Parent ? world.GetParentEntity( entry.ent ) : Entity();
    const Entity owner = parent.IsValid() ? parent : entry.ent;
    const auto isLetIn = [&]( Entity visitor )
    {
        return visitor != entry.ent && visitor != owner && world.IsAlive( visitor ) &&
               std::ranges::none_of( trigger.filters, [&]( const UniquePtr<TriggerFilter>& filter )
                   { return filter && filter->FilterOut( world, entry.ent, visitor ); } );
    };

    Vector<Entity>& inside = share.inside;
    inside.clear();
    for ( const PhysicsQueryResult& result : results )
        for ( const PhysicsQueryHit& hit : result.GetHits() )
            if ( const Entity visitor = hit.GetEntity(); isLetIn( visitor ) )
                inside.push_back( visitor );
    std::ranges::sort( inside );
    inside.erase( std::unique( inside.begin(), inside.end() ), inside.end() );
    if ( !std::ranges::equal( inside, trigger.ents ) )
        share.changes.push_back( { &entry, owner, inside } );
}

void TriggerSystem::CarryOut( const Change& change )
{
    const auto& [entry, owner, inside] = change;
    TriggerComponent& trigger = *entry->trigger;
    for ( const Entity visitor : trigger.ents )
        if ( !std::ranges::binary_search( inside, visitor ) )
            GetCommandBuffer().SendEventToBoth( LeftTriggerEvent{ { owner }, visitor, trigger.tag } );
    for ( const Entity visitor : inside )
        if ( !trigger.ents.contains( visitor ) )
            GetCommandBuffer().SendEventToBoth( EnteredTriggerEvent{ { owner }, visitor, trigger.tag } );
    trigger.ents.clear();
    trigger.ents.insert( inside.begin(), inside.end() );
}

static const bool s_filed = FilePlainSystems<TriggerSystem>();

} // namespace Vorl
