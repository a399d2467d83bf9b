#pragma once

#include "PxGeometry.h"
#include "PxQuery.h"

#include <vector>

namespace physx
{

class PxScene;

using PxBatchQueryPreFilterShader = PxQueryHitType::Enum ( * )(
    const PxFilterData& query, const PxFilterData& shape, PxHitFlags flags );

struct PxBatchQueryDesc
{
    std::uint32_t maxQueries = 0;
    std::uint32_t maxTouches = 0; ///< of all queries together
    PxBatchQueryPreFilterShader preFilterShader = nullptr;

    bool isValid() const { return maxQueries > 0 && preFilterShader; }
};

struct PxBatchQueryResult : PxHitBuffer
{
    void* userData = nullptr;
    bool isOverflow = false; ///< it dropped touches because the batch had less room left than it asked for
};

/// Collects queries and answers them all at once, in their order. It allocates only when it is made. Queries
/// beyond its capacity are dropped.
///
///     batch.raycast( origin, direction, 10, 0, PxHitFlag::eDEFAULT, words, &decal );
///     const PxSceneReadLock lock( scene );
///     for ( const PxBatchQueryResult& result : batch.execute() ) ...
class PxBatchQuery
{
public:
    PxBatchQuery( const PxScene& scene, const PxBatchQueryDesc& desc );

    void raycast( const PxVec3& origin, const PxVec3& direction, float distance, std::uint32_t maxTouchHits,
        PxHitFlags flags, const PxFilterData& filterData, void* userData );
    void sweep( PxGeometryHolder geometry, const PxTransform& pose, const PxVec3& direction, float distance,
        std::uint32_t maxTouchHits, PxHitFlags flags, const PxFilterData& filterData, void* userData );
    void overlap( PxGeometryHolder geometry, const PxTransform& pose, std::uint32_t maxTouchHits,
        const PxFilterData& filterData, void* userData );

    /// Takes the place of a query, and meets nothing.
    void skip( void* userData );

    /// The results hold until the next call. The caller has the scene's read lock.
    std::span<const PxBatchQueryResult> execute();

private:
    struct Query
    {
        enum class Kind : std::uint8_t
        {
            None,
            Raycast,
            Sweep,
            Overlap
        };

        Kind kind = Kind::None;
        void* userData = nullptr;
        PxFilterData filterData;
        std::uint32_t maxTouchHits = 0;
        PxTransform pose;
        PxGeometryHolder geometry;
        PxVec3 direction;
        float distance = 0;
        PxHitFlags flags = 0;
    };

    void add( Query&& query );

    const PxScene& m_scene;
    PxBatchQueryPreFilterShader m_shader;
    std::vector<Query> m_queries;
    std::vector<PxBatchQueryResult> m_results;
    std::vector<PxQueryHit> m_touches;
};

} // namespace physx
