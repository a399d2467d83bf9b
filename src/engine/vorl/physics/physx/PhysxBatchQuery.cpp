#include <vorl/physics/physx/PhysxBatchQuery.h>

#include <platform/physx/PxScene.h>
#include <vorl/physics/PhysicsShape.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/physics/physx/PhysxUtils.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using namespace physx;

static PxBatchQueryDesc MakeDesc( std::uint32_t maxResults, std::uint32_t maxHits )
{
    VORL_ASSERT( maxResults <= maxHits );
    const PxBatchQueryDesc desc{ maxResults, maxHits, QueryPreFilter };
    VORL_ASSERT( desc.isValid() );
    return desc;
}

static PxHitFlags GetHitFlags( std::uint32_t maxHits )
{
    return maxHits > 1 ? PxHitFlag::eDEFAULT | PxHitFlag::eMESH_MULTIPLE : PxHitFlag::eDEFAULT;
}

PhysxBatchQuery::PhysxBatchQuery(
    const PxScene& scene, std::uint32_t maxResults, std::uint32_t maxHits, PhysicsQueryKind kind )
    : m_scene( scene )
    , m_batchQuery( scene, MakeDesc( maxResults, maxHits ) )
    , m_results( maxResults )
    , m_hits( maxHits )
    , m_kind( kind )
    , m_maxResults( maxResults )
{
}

bool PhysxBatchQuery::Admit( PhysicsQueryKind kind, std::uint32_t maxHits, float maxDist )
{
    VORL_ASSERT( maxHits > 0 );
    VORL_ASSERT( m_raysShot < m_maxResults );
    VORL_ASSERT( maxDist > 0.f );
    VORL_ASSERT( kind == m_kind );
    return m_raysShot++ < m_maxResults && maxHits > 0 && maxDist > 0.f && kind == m_kind;
}

void PhysxBatchQuery::Raycast( const Math::Vector3& origin, const Math::Vector3& direction, float maxDist,
    std::uint32_t maxHits, Filter filter, void* userData )
{
    if ( !Admit( PhysicsQueryKind::Raycast, maxHits, maxDist ) )
        return m_batchQuery.skip( userData );
    m_batchQuery.raycast(
        ToPx( origin ), ToPx( direction ), maxDist, maxHits - 1, GetHitFlags( maxHits ), filter, userData );
}

void PhysxBatchQuery::Sweep( const PhysicsShape& shape, const Math::Vector3& position,
    const Math::Quaternion& orientation, const Math::Vector3& direction, float maxDist, std::uint32_t maxHits,
    Filter filter, void* userData )
{
    auto geometry = Admit( PhysicsQueryKind::Sweep, maxHits, maxDist ) ? ToPxGeometry( shape ) : std::nullopt;
    if ( !geometry )
        return m_batchQuery.skip( userData );
    m_batchQuery.sweep( std::move( *geometry ), ToPx( position, orientation ), ToPx( direction ), maxDist,
        maxHits - 1, GetHitFlags( maxHits ) | PxHitFlag::eMTD, filter, userData );
}

void PhysxBatchQuery::Overlap( const PhysicsShape& shape, const Math::Vector3& position,
    const Math::Quaternion& orientation, std::uint32_t maxHits, Filter filter, void* userData )
{
    auto geometry = Admit( PhysicsQueryKind::Overlap, maxHits ) ? ToPxGeometry( shape ) : std::nullopt;
    if ( !geometry )
        return m_batchQuery.skip( userData );
    m_batchQuery.overlap( std::move( *geometry ), ToPx( position, orientation ), maxHits, filter, userData );
}

void PhysxBatchQuery::SweepTransformed( const PhysicsShape& shape, const Math::Transform& transform,
    const Math::Vector3& direction, float maxDist, std::uint32_t maxHits, Filter filter, void* userData )
{
    const auto sweep = [&]( const PhysicsShape& swept, const Math::Transform& from )
    { Sweep( swept, from.position, from.orientation, direction, maxDist, maxHits, filter, userData ); };
    const Math::Transform own = Math::Transform::Combine( transform, { shape.orientation, shape.position } );
    const PxVec3 scale = ToPx( transform.scale ).abs();
    if ( const auto* box = shape.As<PhysicsBoxShape>() )
    {
        PhysicsBoxShape scaled;
        scaled.x = box->x * scale.x;
        scaled.y = box->y * scale.y;
        scaled.z = box->z * scale.z;
        sweep( scaled, own );
    }
    else if ( const auto* sphere = shape.As<PhysicsSphereShape>() )
    {
        PhysicsSphereShape scaled;
        scaled.r = sphere->r * scale.maxElement();
        sweep( scaled, own );
    }
    else
        sweep( shape, transform );
}

void PhysxBatchQuery::OverlapTransformed( const PhysicsShape& shape, const Math::Transform& transform,
    std::uint32_t maxHits, Filter filter, void* userData )
{
    auto placed =
        Admit( PhysicsQueryKind::Overlap, maxHits ) ? ToPxShape( shape, transform.scale ) : std::nullopt;
    if ( !placed )
        return m_batchQuery.skip( userData );
    m_batchQuery.overlap(
        std::move( placed->geometry ), ToPx( transform ) * placed->localPose, maxHits, filter, userData );
}

bool PhysxBatchQuery::Keep( const PxQueryHit& hit, PhysicsQueryResult& result )
{
    if ( m_nbHits == m_hits.size() )
        return false;
    PhysicsQueryHit& kept = m_hits[m_nbHits++] = FromPx( hit );
    if ( result.count++ == 0 )
        result.hits = &kept;
    return true;
}

void PhysxBatchQuery::Execute()
{
    std::fill_n( m_results.begin(), m_nbResults, PhysicsQueryResult() );
    m_hasDroppedHits = std::exchange( m_raysShot, 0 ) > m_maxResults;
    m_nbResults = m_nbHits = 0;
    int overflows = 0;
    {
        const PxSceneReadLock lock( m_scene );
        for ( const PxBatchQueryResult& answer : m_batchQuery.execute() )
        {
            PhysicsQueryResult& result = m_results[m_nbResults++];
            result.userData = answer.userData;
            bool isOverflow = answer.isOverflow;
            for ( const PxQueryHit& touch : answer.getTouches() )
                isOverflow |= !Keep( touch, result );
            if ( answer.hasBlock )
                isOverflow |= !Keep( answer.block, result );
            result.hasDroppedHits = isOverflow || answer.hasDroppedTouches;
            m_hasDroppedHits |= result.hasDroppedHits;
            overflows += isOverflow;
        }
    }
    for ( ; overflows > 0 && IsLoggingEnabled(); --overflows )
        LogWithLocation( "More raytrace hits detected then buffer could contain" );
}

} // namespace Vorl
