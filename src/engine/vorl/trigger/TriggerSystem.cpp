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
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

void TriggerSystem::Init( World& world )
{
    SetAccess( world.GetSignature<TriggerComponent>(),
        world.GetSignature<TransformComponent, ParentComponent, PhysicsComponent, IdComponent, TeamComponent,
            TypeComponent>() );
}

void TriggerSystem::Deinit()
{
    ReleaseBatch();
}

void TriggerSystem::ReleaseBatch()
{
    if ( m_batch )
        m_physics->GetScene().ReleaseBatchQuery( std::exchange( m_batch, nullptr ) );
}

void TriggerSystem::Update( float )
{
    World& world = GetWorld();
    if ( !m_physics )
        m_physics = world.FindSystem<PhysicsSystem>(); // without it there are no bodies to see

    m_entries.clear();
    std::uint32_t queryCount = 0;
    world.Visit<TriggerComponent>(
        [&]( Entity ent, TriggerComponent& trigger )
        {
            Entry entry{ ent, &trigger, nullptr, 0 };
            const auto* const transform = world.GetComponent<const TransformComponent>( ent );
            if ( m_physics && transform && trigger.enabled && trigger.collision )
            {
                entry.place = &transform->world;
                entry.queryCount = std::uint32_t( std::ranges::count_if(
                    trigger.shapes, []( const auto& shape ) { return bool( shape ); } ) );
            }
            queryCount += entry.queryCount;
            m_entries.push_back( entry );
        } );

    const PhysicsQueryResult* results = queryCount > 0 ? FindOverlaps( queryCount ) : nullptr;
    for ( const Entry& entry : m_entries )
    {
        UpdateVisitors( entry, { results, entry.queryCount } );
        results += entry.queryCount;
    }
}

const PhysicsQueryResult* TriggerSystem::FindOverlaps( std::uint32_t queryCount )
{
    if ( queryCount > m_room.queries )
    {
        m_room.queries = std::bit_ceil( queryCount );
        m_room.hits = std::max( m_room.hits, m_room.queries * 4 );
        ReleaseBatch();
    }
    for ( ;; )
    {
        if ( !m_batch )
            m_batch = m_physics->GetScene().CreateBatchQuery(
                m_room.queries, m_room.hits, PhysicsQueryKind::Overlap );
        for ( const auto& [ent, trigger, place, count] : m_entries )
            for ( const SharedPtr<const PhysicsShape>& shape : trigger->shapes )
                if ( place && shape )
                    m_batch->OverlapTransformed(
                        *shape, *place, m_room.hitsPerQuery, MakeQueryFilter( trigger->collision ), nullptr );
        m_batch->Execute();
        if ( !m_batch->HasDroppedHits() )
            return m_batch->GetResults();

        if ( std::ranges::any_of( std::span( m_batch->GetResults(), queryCount ),
                 [this]( const PhysicsQueryResult& result )
                 { return result.hasDroppedHits && result.count >= m_room.hitsPerQuery; } ) )
            m_room.hitsPerQuery *= 4;
        else
        {
            m_room.hits *= 4;
            ReleaseBatch();
        }
    }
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
