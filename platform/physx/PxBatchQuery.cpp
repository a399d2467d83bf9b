#include "PxBatchQuery.h"

#include "PxScene.h"

namespace physx
{

namespace
{

struct ShaderFilter final : PxQueryFilterCallback
{
    PxQueryHitType::Enum preFilter(
        const PxFilterData& query, const PxShape* shape, const PxRigidActor*, PxHitFlags& flags ) override
    {
        return shader( query, shape->getQueryFilterData(), flags );
    }

    PxBatchQueryPreFilterShader shader = nullptr;
};

} // namespace

PxBatchQuery::PxBatchQuery( const PxScene& scene, const PxBatchQueryDesc& desc )
    : m_scene( scene )
    , m_shader( desc.preFilterShader )
    , m_results( desc.isValid() ? desc.maxQueries : 0 )
    , m_touches( desc.maxTouches )
{
    m_queries.reserve( m_results.size() );
}

void PxBatchQuery::add( Query&& query )
{
    if ( m_queries.size() < m_results.size() )
        m_queries.push_back( std::move( query ) );
}

void PxBatchQuery::raycast( const PxVec3& origin, const PxVec3& direction, float distance,
    std::uint32_t maxTouchHits, PxHitFlags flags, const PxFilterData& filterData, void* userData )
{
    add( { Query::Kind::Raycast, userData, filterData, maxTouchHits, { origin }, {}, direction, distance,
        flags } );
}

void PxBatchQuery::sweep( PxGeometryHolder geometry, const PxTransform& pose, const PxVec3& direction,
    float distance, std::uint32_t maxTouchHits, PxHitFlags flags, const PxFilterData& filterData,
    void* userData )
{
    add( { Query::Kind::Sweep, userData, filterData, maxTouchHits, pose, std::move( geometry ), direction,
        distance, flags } );
}

void PxBatchQuery::overlap( PxGeometryHolder geometry, const PxTransform& pose, std::uint32_t maxTouchHits,
    const PxFilterData& filterData, void* userData )
{
    add( { Query::Kind::Overlap, userData, filterData, maxTouchHits, pose, std::move( geometry ) } );
}

void PxBatchQuery::skip( void* userData )
{
    add( { Query::Kind::None, userData } );
}

std::span<const PxBatchQueryResult> PxBatchQuery::execute()
{
    ShaderFilter callback;
    callback.shader = m_shader;
    std::span<PxQueryHit> free = m_touches;
    std::size_t count = 0;
    for ( const Query& query : m_queries )
    {
        PxBatchQueryResult& result = m_results[count++];
        result = {
            { free.first( std::min<std::size_t>( free.size(), query.maxTouchHits ) ) }, query.userData };
        const PxQueryFilter filter{ query.filterData, &callback };
        if ( query.kind == Query::Kind::Raycast )
            m_scene.raycast( query.pose.p, query.direction, query.distance, result, query.flags, filter );
        else if ( query.kind == Query::Kind::Sweep )
            m_scene.sweep(
                query.geometry, query.pose, query.direction, query.distance, result, query.flags, filter );
        else if ( query.kind == Query::Kind::Overlap )
            m_scene.overlap( query.geometry, query.pose, result, filter );
        result.isOverflow = result.hasDroppedTouches && result.room.size() < query.maxTouchHits;
        free = free.subspan( result.nbTouches );
    }
    m_queries.clear();
    return std::span( m_results ).first( count );
}

} // namespace physx
