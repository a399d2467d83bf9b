#include <limits>
#include <span>

#include <vorl/decal/DecalComponent.h>
#include <vorl/decal/DecalLines.h>
#include <vorl/decal/DecalSystem.h>
#include <vorl/decal/DecalVariables.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/physics/PhysicsGroupIds.h>
#include <vorl/physics/PhysicsSystem.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/report/Message.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/RunInParallel.h>
#include <vorl/world/TransformComponent.h>

namespace Vorl
{

using Math::Vector3;

static constexpr std::size_t cRaysPerDecal = 9;
static constexpr std::size_t cDecalsPerBatch = 100;
static constexpr std::size_t cRaysPerBatch = cRaysPerDecal * cDecalsPerBatch;
static constexpr std::size_t cLeastKeptBatches = 6;

/// A decal with its rays, which start a little above the place: one in the middle, and eight around it in its plane.
static DecalSystem::DecalStruct AimDecal( const Math::Transform& place, const Vector3& size )
{
    const ProfilerScope zone( "DecalSystem::RecalulateDecal" );
    constexpr float cSpread = 0.4f;
    const float below = place.scale.y < 0 ? 1 : -1; // in a mirror it is above
    const Vector3 down = RotateVector( place.orientation, { 0, below, 0 } ).Normalized();
    const Vector3 origin = place.position - down * ( size.y / 3 );
    const Vector3 spread = RotateVector( place.orientation, Vector3( size.x, 0, size.z ) * cSpread );

    DecalSystem::DecalStruct decal;
    decal.normal = -down;
    decal.scale = size;
    decal.min_dist = std::numeric_limits<float>::max();
    decal.max_dist = std::numeric_limits<float>::lowest();
    decal.pos.reserve( cRaysPerDecal );
    decal.rays.reserve( cRaysPerDecal );
    decal.rays.emplace_back( Math::Ray{ origin, down }, 0 );
    for ( const float degrees : { 0.0f, 90.0f, 45.0f, -45.0f } )
    {
        const Vector3 offset =
            RotateVector( Math::Quaternion::FromAxis( down, Math::Degree{ degrees } ), spread );
        decal.rays.emplace_back( Math::Ray{ origin + offset, down }, 0 );
        decal.rays.emplace_back( Math::Ray{ origin - offset, down }, 0 );
    }
    return decal;
}

static const physx::PxFilterData& GetRayFilter()
{
    const auto bitOf = []( UtfStringView group )
    { return GetPhysicsGroupBit( PhysicsGroupIds::GetInstance()->GetGroupId( group ) ); };
    static const physx::PxFilterData filter = MakeQueryFilter( bitOf( "world_blocker" ) | bitOf( "world" ) );
    return filter;
}

static void QueueRays( PhysicsBatchQuery& batch, std::uint32_t batchNumber,
    std::span<DecalSystem::DecalStruct> decals, const physx::PxFilterData& filter, bool draw )
{
    const ProfilerScope zone( "DecalSystem:Insert" );
    for ( DecalSystem::DecalStruct& decal : decals )
        for ( auto& [ray, castIn] : decal.rays )
        {
            const float length = 2 * decal.scale.y;
            castIn = batchNumber;
            batch.Raycast( ray.p0, ray.d, length, 1, filter, &decal );
            if ( draw )
                DrawDecalLine( ray.p0, ray.p0 + ray.d * length, cDecalGreen );
        }
}

/// Writes only into the decals whose rays the batch has.
static void ExecuteBatch( PhysicsBatchQuery& batch )
{
    {
        const ProfilerScope zone( "DecalSystem:Execute" );
        batch.Execute();
    }
    const ProfilerScope zone( "DecalSystem:Results" );
    for ( const PhysicsQueryResult& result : std::span( batch.GetResults(), batch.GetNbResults() ) )
        for ( const PhysicsQueryHit& hit : result.GetHits() )
        {
            auto& decal = *static_cast<DecalSystem::DecalStruct*>( result.userData );
            decal.min_dist = std::min( decal.min_dist, hit.distance );
            decal.max_dist = std::max( decal.max_dist, hit.distance );
            decal.pos.push_back( hit.position );
        }
}

/// Also right for an entity that has been moved or attached since the world transforms were computed.
static Math::Transform GetPlace( World& world, Entity ent, const TransformComponent& transform )
{
    const auto* const link = world.GetComponent<const ParentComponent>( ent );
    const Optional<Math::Transform> parent =
        link ? FindParentTransform( world.GetStore(), *link ) : std::nullopt;
    return parent ? Math::Transform::Combine( *parent, transform.local ) : transform.local;
}

void DecalSystem::SpawnDecal( Entity ent )
{
    const ProfilerScope zone( "DecalSystem::SpawnDecalEvent" );
    const auto [request, transform] =
        GetWorld().GetComponents<DecalComponent, const TransformComponent>( ent );
    if ( std::exchange( request->created, true ) || !transform )
        return;
    const Math::Transform place = GetPlace( GetWorld(), ent, *transform );
    const Vector3 scale = place.scale * request->scale, size = Max( scale, -scale ); // it may be mirrored
    if ( !( size.y > 0 ) )
        return Assert( Message( "A decal `", request->blueprint.GetString(),
            "` is dropped: the y of its scale sets the length of its rays, and is ", size.y ) );
    DecalStruct& decal = m_decalsToCreate.emplace_back(
        AimDecal( request->always_up ? Math::Transform{ .position = place.position } : place, size ) );
    decal.m_bp = request->blueprint;
    if ( request->blueprint.IsEmpty() )
        decal.ent = ent;
    else if ( request->attach )
        decal.m_attach = ent;
}

void DecalSystem::CastRays()
{
    const std::size_t batchCount = ( m_decalsToCreate.size() + cDecalsPerBatch - 1 ) / cDecalsPerBatch;
    ReleaseBatches( std::max( cLeastKeptBatches, batchCount + 1 ) );
    if ( batchCount == 0 )
        return;
    if ( !m_physicsScene )
    {
        PhysicsSystem* const physics = GetWorld().FindSystem<PhysicsSystem>();
        if ( !physics )
        {
            if ( !std::exchange( m_hasLoggedNoPhysics, true ) )
                LogWithLocation( "Decals are dropped: the world has no PhysicsSystem" );
            return m_decalsToCreate.clear();
        }
        m_physicsScene = &physics->GetScene();
    }
    while ( m_batchQueries.size() < batchCount )
        m_batchQueries.push_back(
            m_physicsScene->CreateBatchQuery( cRaysPerBatch, cRaysPerBatch, PhysicsQueryKind::Raycast ) );

    const DecalSettings settings = GetDecalSettings();
    const physx::PxFilterData& filter = GetRayFilter(); // no worker waits for the file of the groups
    const std::span all( m_decalsToCreate.data(), m_decalsToCreate.size() );
    RunInParallel( batchCount,
        [&]( std::size_t batch )
        {
            const std::span rest = all.subspan( batch * cDecalsPerBatch );
            const std::span decals = rest.first( std::min( cDecalsPerBatch, rest.size() ) );
            QueueRays( *m_batchQueries[batch], std::uint32_t( batch + 1 ), decals, filter, settings.debug );
            ExecuteBatch( *m_batchQueries[batch] );
        } );
}

void DecalSystem::ReleaseBatches( std::size_t keptCount )
{
    for ( ; m_batchQueries.size() > keptCount; m_batchQueries.pop_back() )
        m_physicsScene->ReleaseBatchQuery( m_batchQueries.back() );
}

} // namespace Vorl
