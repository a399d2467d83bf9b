#include <vorl/decal/DecalSystem.h>

#include <vorl/base/EraseIf.h>
#include <vorl/blueprint/BlueprintComponent.h>
#include <vorl/component/FadeRequests.h>
#include <vorl/decal/DecalComponent.h>
#include <vorl/decal/DecalVariables.h>
#include <vorl/identity/TableFile.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/physics/PhysicsComponent.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>

namespace Vorl
{

void DecalSystem::Init( World& world )
{
    SetAccess( world.GetSignature<DecalComponent, MeshComponent>(),
        world.GetSignature<TransformComponent, ParentComponent, SkeletonComponent, PhysicsComponent>() );
    m_requests.Init<DecalComponent>( world );
    m_removedLinks.Init<DecalLinkComponent>( world );
    m_groups = DecalGroups( TableFile( "scripts/decals/decal_limits.kvp" ) );
    world.AddListener( *this );
}

void DecalSystem::Deinit()
{
    GetWorld().RemoveListener( *this );
    ReleaseBatches( 0 );
}

void DecalSystem::Update( float deltaTime )
{
    const DecalSettings settings = GetDecalSettings();
    FlushRemovedComponents();
    m_requests.created.Flush( [this]( Entity ent ) { SpawnDecal( ent ); } );
    CastRays();
    UpdateFadeIns( deltaTime, settings.removeTime );
    UpdateRemovals( deltaTime, settings.removeTime );
    if ( !m_decalsToCreate.empty() || !m_decalsToClear.empty() || m_decalsList.size() > settings.maxCount )
        GetCommandBuffer().Record( [this]( World& ) { Settle(); } );
}

void DecalSystem::Settle()
{
    const DecalSettings settings = GetDecalSettings();
    ForgetClearedDecals();
    if ( !m_decalsToCreate.empty() )
    {
        m_groups.TellOfMissingBlueprints();
        FileMovedDecals();
    }
    for ( const DecalStruct& decal : std::exchange( m_decalsToCreate, {} ) )
        PlaceDecal( decal, settings );

    const ProfilerScope zone( "DecalSystem:cfg_decal_max_count" );
    for ( ; m_decalsList.size() > settings.maxCount; m_decalsList.pop_front() )
        GiveWay( m_decalsList.front(), settings.removeTime );
}

void DecalSystem::AddDecal( Entity ent, StringHash group, const Math::Vector3& position )
{
    const auto [entry, isNew] = m_placed.try_emplace( ent );
    if ( !isNew )
        return;
    PlacedDecal& decal = entry->second;
    decal.group = group;
    decal.position = position;
    decal.node.Connect( GetWorld().GetEventBus().m_entityBus, ent );
    decal.node.Subscribe<FadeEntityOutRequest>( [this]( const FadeEntityOutRequest& request )
        { ScheduleRemoval( request.entity, request.duration ); } );
    m_groups.Insert( ent, group, position );
}

void DecalSystem::FileMovedDecals()
{
    const ProfilerScope zone( "DecalSystem:FileMovedDecals" );
    for ( const Entity ent : m_decalsList )
    {
        const auto entry = m_placed.find( ent );
        const auto* const transform = GetWorld().GetComponent<const TransformComponent>( ent );
        if ( entry == m_placed.end() || !transform || transform->world.position == entry->second.position )
            continue;
        PlacedDecal& decal = entry->second;
        decal.position = transform->world.position;
        m_groups.Remove( ent, decal.group );
        m_groups.Insert( ent, decal.group, decal.position );
    }
}

void DecalSystem::OnEntityRemoved( World&, Entity ent )
{
    if ( m_placed.count( ent ) > 0 )
        m_decalsToClear.push_back( ent );
}

void DecalSystem::FlushRemovedComponents()
{
    World& world = GetWorld();
    m_requests.removed.Flush<DecalComponent>(
        [&]( Entity ent, const DecalComponent* )
        {
            if ( world.IsAlive( ent ) ) // the listener has heard of the others
                OnEntityRemoved( world, ent );
        } );
    m_removedLinks.Flush<DecalLinkComponent>(
        [&]( Entity, const DecalLinkComponent* link )
        {
            for ( const Entity child : link->children )
                if ( world.IsAlive( child ) )
                    ScheduleRemoval( child, GetDecalSettings().removeTime );
        } );
}

void DecalSystem::ForgetClearedDecals()
{
    if ( m_decalsToClear.empty() )
        return;
    const ProfilerScope zone( "DecalSystem:RemoveDecal" );
    const FlatSet<Entity> cleared( m_decalsToClear.begin(), m_decalsToClear.end() );
    m_decalsToClear.clear();
    for ( const Entity ent : cleared )
        if ( const auto entry = m_placed.find( ent ); entry != m_placed.end() )
        {
            m_groups.Remove( ent, entry->second.group );
            m_placed.erase( entry );
            MakeOpaque( ent ); // if it lives on, nobody would end its fade
        }

    const auto isCleared = [&]( Entity ent ) { return cleared.contains( ent ); };
    const auto isOfCleared = [&]( const auto& fade ) { return isCleared( fade.first ); };
    m_lastEnts.remove_if( isCleared );
    m_decalsList.remove_if( isCleared );
    EraseIf( m_decalsToRemove, isOfCleared );
    EraseIf( m_fadeIns, isOfCleared );
}

void DecalSystem::OnWorldCleared( World& )
{
    m_groups.Clear();
    m_placed.clear();
    m_fadeIns.clear();
    m_decalsToCreate.clear();
    m_decalsToRemove.clear();
    m_lastEnts.clear();
    m_decalsList.clear();
    m_decalsToClear.clear();
}

/// No list has the decals of the group "unlimited", nor those that are over the count.
static constexpr char cPlacedKey[] = "placed_decals";
static constexpr char cGivingWayKey[] = "giving_way";

void DecalSystem::Save( SerializationArchive& archive )
{
    FlushRemovedComponents();
    Vector<Entity> placed;
    for ( const auto& [ent, decal] : m_placed )
        placed.push_back( ent );
    std::ranges::sort( placed );
    Vector<Entity> givingWay = placed;
    EraseIf( givingWay, [&]( Entity ent ) { return !m_placed.at( ent ).isGivingWay; } );
    archive.SerializeFields( *GetTypeRegistry().GetType<DecalSystem>(), this );
    archive.Serialize( cPlacedKey, placed );
    archive.Serialize( cGivingWayKey, givingWay );
}

void DecalSystem::Load( SerializationArchive& archive )
{
    Vector<Entity> placed, givingWay;
    archive.SerializeFields( *GetTypeRegistry().GetType<DecalSystem>(), this );
    archive.Serialize( cPlacedKey, placed );
    archive.Serialize( cGivingWayKey, givingWay );
    placed.insert( placed.end(), m_decalsList.begin(), m_decalsList.end() );

    const World& world = GetWorld();
    for ( const Entity ent : placed )
    {
        const auto [transform, origin] = world.GetComponents<TransformComponent, BlueprintComponent>( ent );
        const EntityBlueprint* const blueprint = origin ? origin->blueprint.Get() : nullptr;
        if ( transform && blueprint )
            AddDecal( ent, m_groups.GetGroupType( blueprint->GetNameId().GetStringHash() ),
                transform->world.position );
        else if ( world.IsAlive( ent ) )
            AddDecal( ent, DecalGroups::cUnlimited, {} ); // so it is in nobody's way
        MakeOpaque( ent );
    }
    for ( const Entity ent : givingWay )
        if ( const auto entry = m_placed.find( ent ); entry != m_placed.end() )
            entry->second.isGivingWay = true;
    UpdateRemovals( 0, GetDecalSettings().removeTime ); // those that were fading out do not flash up
}

void DecalSystem::DecalStruct::Describe( TypeBuilder<DecalStruct>& type )
{
    type.Field( "ent", &DecalStruct::ent );
    type.Field( "normal", &DecalStruct::normal );
    type.Field( "pos", &DecalStruct::pos );
    type.Field( "scale", &DecalStruct::scale );
    type.Field( "min_dist", &DecalStruct::min_dist );
    type.Field( "max_dist", &DecalStruct::max_dist );
    type.Field( "bp", &DecalStruct::m_bp );
    type.Field( "rays", &DecalStruct::rays );
    type.RestIsRunTime();
}

void DecalSystem::DecalTimer::Describe( TypeBuilder<DecalTimer>& type )
{
    type.Field( "timer", &DecalTimer::timer );
    type.Field( "current_time", &DecalTimer::current_time );
}

void DecalSystem::Describe( TypeBuilder<DecalSystem>& type )
{
    type.Base<System>();
    type.Field( "decals_to_create", &DecalSystem::m_decalsToCreate );
    type.Field( "decals_to_remove", &DecalSystem::m_decalsToRemove );
    type.Field( "last_ents", &DecalSystem::m_lastEnts );
    type.Field( "decals_list", &DecalSystem::m_decalsList );
    type.Field( "decals_to_clear", &DecalSystem::m_decalsToClear );
    type.Field( "random", &DecalSystem::m_random );
}

static const bool s_filed = FileTypes<DecalSystem::DecalStruct, DecalSystem::DecalTimer, DecalSystem>();

} // namespace Vorl
