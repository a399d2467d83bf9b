#include <numeric>

#include <vorl/base/EraseIf.h>
#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/component/LifeTimeComponent.h>
#include <vorl/decal/DecalComponent.h>
#include <vorl/decal/DecalLines.h>
#include <vorl/decal/DecalSystem.h>
#include <vorl/decal/DecalVariables.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Message.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/world/TransformComponent.h>

namespace Vorl
{

using Math::Vector3;

static constexpr std::size_t cLeastHits = 3;
static constexpr float cLeastDepth = 0.1f;

static void DrawAxes( const Math::Transform& place, const Vector3& normal )
{
    const Vector3 side = RotateVector( place.orientation, { 1, 0, 0 } );
    DrawDecalLine( place.position - normal, place.position + normal, cDecalGreen );
    DrawDecalLine( place.position - side, place.position + side, cDecalYellow );
}

static Entity SpawnAttached(
    World& world, const SharedPtr<EntityBlueprint>& blueprint, Entity parent, const Math::Transform& place )
{
    const Entity ent = SpawnChild(
        world, blueprint, parent, {}, Math::Transform::ToLocal( world.GetWorldTransform( parent ), place ) );
    if ( world.IsAlive( ent ) )
    {
        Vector<Entity>& children = world.GetOrCreateComponent<DecalLinkComponent>( parent )->children;
        EraseIf( children, [&]( Entity child ) { return !world.IsAlive( child ); } );
        children.push_back( ent );
    }
    return ent;
}

void DecalSystem::PlaceDecal( const DecalStruct& decal, const DecalSettings& settings )
{
    const ProfilerScope zone( "DecalSystem:m_decalsToCreate" );
    if ( decal.pos.size() < cLeastHits )
        return;
    const float depth = std::max( decal.max_dist - decal.min_dist, cLeastDepth );
    const Vector3 center =
        std::accumulate( decal.pos.begin(), decal.pos.end(), Vector3() ) * ( 1 / float( decal.pos.size() ) );
    if ( decal.m_bp.IsEmpty() )
        return MoveOntoSurface( decal.ent, center, depth );

    Math::Transform place{ .position = center, .scale = { decal.scale.x, depth, decal.scale.z } };
    place.LookAlong( decal.normal );
    place.orientation.RotateDegrees( { 0, 0, 1 }, -90 ); // now Y is along the normal
    place.orientation.RotateDegrees( { 0, 1, 0 }, m_random.GetFloat( 0, 360 ) );
    CreateDecal( decal, place, settings );
}

void DecalSystem::MoveOntoSurface( Entity ent, const Vector3& center, float depth )
{
    const ProfilerScope zone( "DecalSystem:decal_update" );
    World& world = GetWorld();
    const auto [transform, request] = world.GetComponents<TransformComponent, const DecalComponent>( ent );
    if ( !transform || !request )
        return;
    const Vector3 size = transform->local.scale * request->scale;
    Math::Transform place = world.GetWorldTransform( ent );
    place.position = center;
    world.SetWorldTransform( ent, place );
    transform->local.scale = { size.x, depth, size.z };
    world.UpdateWorldTransform( ent );
}

void DecalSystem::CreateDecal(
    const DecalStruct& decal, const Math::Transform& place, const DecalSettings& settings )
{
    const ProfilerScope zone( "DecalSystem:decal.m_bp.IsEmpty()" );
    World& world = GetWorld();
    const bool isAttached = decal.m_attach.IsValid();
    if ( isAttached && !world.GetComponent<const TransformComponent>( decal.m_attach ) )
        return; // the parent has gone since the rays were cast

    const StringHash group = m_groups.GetGroupType( decal.m_bp.GetStringHash() );
    const Math::Sphere reach{ .r = place.scale.Length() * settings.maxDistance, .center = place.position };
    Vector<Entity> replaced;
    if ( !m_groups.FindEntityDecalInPos( reach, replaced, group ) )
        return;
    const SharedPtr<EntityBlueprint> blueprint = FindBlueprint( decal.m_bp );
    if ( !blueprint )
        return;
    const Entity ent = isAttached ? SpawnAttached( world, blueprint, decal.m_attach, place )
                                  : SpawnFromBlueprint( world, blueprint, place );
    if ( !world.IsAlive( ent ) )
        return;

    for ( const Entity older : replaced )
        GiveWay( older, settings.removeTime );
    if ( settings.debug )
        DrawAxes( place, decal.normal );
    if ( auto* const request = world.GetComponent<DecalComponent>( ent );
         request && AsksWithoutEnd( decal.m_bp ) )
        request->created = true;
    AddDecal( ent, group, place.position );
    BeginFadeIn( ent, settings.removeTime );
    if ( const auto* life = world.GetComponent<const LifeTimeComponent>( ent );
         life && life->dissolveTime == 0 )
        ScheduleRemoval( ent, life->time.timeLimit );
    if ( group != DecalGroups::cUnlimited )
        m_decalsList.push_back( ent );
    while ( m_lastEnts.size() > settings.lastProtectedNumber )
        m_lastEnts.pop_front();
    m_lastEnts.push_back( ent );
}

/// Decals may ask for decals themselves, but not for each other in a ring.
bool DecalSystem::AsksWithoutEnd( IdString blueprint )
{
    constexpr int cLongestChain = 8;
    for ( int length = 0; length < cLongestChain; ++length )
    {
        const SharedPtr<EntityBlueprint> decal = FindBlueprint( blueprint );
        const DecalComponent* const request =
            decal ? decal->m_template.FindComponent<DecalComponent>() : nullptr;
        if ( !request || request->blueprint.IsEmpty() )
            return false;
        blueprint = request->blueprint;
    }
    return true;
}

/// One that is missing or broken is reported for the first shot only.
SharedPtr<EntityBlueprint> DecalSystem::FindBlueprint( IdString name )
{
    ResourceManager& resources = *ResourceManager::Instance();
    if ( SharedPtr<EntityBlueprint> found = resources.LoadOnce<EntityBlueprint>( name, false ) )
        return found;
    if ( m_missingBlueprints.insert( name ).second )
    {
        const bool isThere =
            bool( resources.FindResource( name.GetStringHash(), Vorl::GetTypeHash<EntityBlueprint>() ) );
        Assert( Message( "Decals are dropped: there is no ", isThere ? "usable " : "", "blueprint `",
            name.GetString(), "`" ) );
    }
    return nullptr;
}

} // namespace Vorl
