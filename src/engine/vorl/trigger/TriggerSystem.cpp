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

static constexpr std::size_t cTriggersPerShare = 128;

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
        [&]( Entity ent, TriggerComponent& trigger )
        {
            Entry entry{ ent, &trigger, nullptr, 0 };
            const auto* const transform = world.GetComponent<const TransformComponent>( ent );
            if ( m_physics && transform && trigger.enabled && trigger.collision &&
                 transform->world.scale.x * transform->world.scale.y * transform->world.scale.z != 0 )
            {
                entry.place = &transform->world;
                entry.queryCount = std::uint32_t( std::ranges::count_if( trigger.shapes, &CanSee ) );
            }
            m_entries.push_back( entry );
        } );

    const std::size_t shareCount = ( m_entries.size() + cTriggersPerShare - 1 ) / cTriggersPerShare;
    m_shares.resize( std::max( m_shares.size(), shareCount ) );
    RunInParallel( shareCount,
        [&]( std::size_t index )
        {
            const std::size_t first = index * cTriggersPerShare;
            Share& share = m_shares[index];
            share.entries = {
                m_entries.data() + first, std::min( cTriggersPerShare, m_entries.size() - first ) };
            share.results = {};
            FindOverlaps( share );
        } );
    for ( const Share& share : std::span( m_shares.data(), shareCount ) )
        for ( std::span rest = share.results; const Entry& entry : share.entries )
        {
            const std::size_t count = std::min<std::size_t>( entry.queryCount, rest.size() );
            UpdateVisitors( entry, rest.first( count ) );
            rest = rest.subspan( count );
        }
}

void TriggerSystem::FindOverlaps( Share& share ) const
{
    const std::span<const Entry> entries = share.entries;
    PhysicsBatchQuery*& batch = share.batch;
    Room& room = share.room;
    std::uint32_t queryCount = 0;
    for ( const Entry& entry : entries )
        queryCount += entry.queryCount;
    if ( queryCount == 0 )
        return;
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
        for ( const auto& [ent, trigger, place, count] : entries )
            for ( const SharedPtr<const PhysicsShape>& shape : trigger->shapes )
                if ( place && CanSee( shape ) )
                    batch->OverlapTransformed(
                        *shape, *place, room.hitsPerQuery, MakeQueryFilter( trigger->collision ), nullptr );
        batch->Execute();
        if ( !batch->HasDroppedHits() )
            break;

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
    share.results = { batch->GetResults(), queryCount };
}

void TriggerSystem::UpdateVisitors( const Entry& entry, std::span<const PhysicsQueryResult> results )
{
    const World& world = GetWorld();
    TriggerComponent& trigger = *entry.trigger;
    const Entity parent =
        trigger.owner == TriggerOwner::Parent ? world.GetParentEntity( entry.ent ) : Entity();
    const Entity owner = parent.IsValid() ? parent : entry.ent;
    const auto isLetIn = [&]( Entity visitor )
    {
        return visitor != entry.ent && visitor != owner && world.IsAlive( visitor ) &&
               std::ranges::none_of( trigger.filters, [&]( const UniquePtr<TriggerFilter>& filter )
                   { return filter && filter->FilterOut( world, entry.ent, visitor ); } );
    };

    m_inside.clear();
    for ( const PhysicsQueryResult& result : results )
        for ( const PhysicsQueryHit& hit : result.GetHits() )
            if ( const Entity visitor = hit.GetEntity(); isLetIn( visitor ) )
                m_inside.push_back( visitor );
    std::ranges::sort( m_inside );
    m_inside.erase( std::unique( m_inside.begin(), m_inside.end() ), m_inside.end() );
    if ( std::equal( m_inside.begin(), m_inside.end(), trigger.ents.begin(), trigger.ents.end() ) )
        return;

    for ( const Entity visitor : trigger.ents )
        if ( !std::ranges::binary_search( m_inside, visitor ) )
            GetCommandBuffer().SendEventToBoth( LeftTriggerEvent{ { owner }, visitor, trigger.tag } );
    for ( const Entity visitor : m_inside )
        if ( !trigger.ents.contains( visitor ) )
            GetCommandBuffer().SendEventToBoth( EnteredTriggerEvent{ { owner }, visitor, trigger.tag } );
    trigger.ents.clear();
    trigger.ents.insert( m_inside.begin(), m_inside.end() );
}

static const bool s_filed = FilePlainSystems<TriggerSystem>();

} // namespace Vorl
