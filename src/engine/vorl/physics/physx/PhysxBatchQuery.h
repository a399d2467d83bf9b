#pragma once

#include <platform/physx/PxBatchQuery.h>
#include <vorl/base/Vector.h>
#include <vorl/physics/PhysicsBatchQuery.h>

namespace Vorl
{

/// The batch of queries on the physics layer. PhysxScene makes and destroys it.
class PhysxBatchQuery final : public PhysicsBatchQuery
{
public:
    /// `maxHits` is the room for the hits of all queries together.
    PhysxBatchQuery(
        const physx::PxScene& scene, std::uint32_t maxResults, std::uint32_t maxHits, PhysicsQueryKind kind );

    void Raycast( const Math::Vector3& origin, const Math::Vector3& direction, float maxDist,
        std::uint32_t maxHits, Filter filter, void* userData ) override;
    void Sweep( const PhysicsShape& shape, const Math::Vector3& position, const Math::Quaternion& orientation,
        const Math::Vector3& direction, float maxDist, std::uint32_t maxHits, Filter filter,
        void* userData ) override;
    void Overlap( const PhysicsShape& shape, const Math::Vector3& position,
        const Math::Quaternion& orientation, std::uint32_t maxHits, Filter filter, void* userData ) override;
    void SweepTransformed( const PhysicsShape& shape, const Math::Transform& transform,
        const Math::Vector3& direction, float maxDist, std::uint32_t maxHits, Filter filter,
        void* userData ) override;
    void OverlapTransformed( const PhysicsShape& shape, const Math::Transform& transform,
        std::uint32_t maxHits, Filter filter, void* userData ) override;

    void Execute() override;

    const PhysicsQueryResult* GetResults() const override { return m_results.data(); }

    std::uint32_t GetNbResults() const override { return m_nbResults; }

    bool HasDroppedHits() const override { return m_hasDroppedHits; }

private:
    /// Counts a query, and tells whether it may be asked; what is wrong with it is reported.
    bool Admit( PhysicsQueryKind kind, std::uint32_t maxHits, float maxDist = 1 );

    /// False when there was no room left for it.
    bool Keep( const physx::PxQueryHit& hit, PhysicsQueryResult& result );

    const physx::PxScene& m_scene;
    physx::PxBatchQuery m_batchQuery;
    Vector<PhysicsQueryResult> m_results;
    Vector<PhysicsQueryHit> m_hits;
    const PhysicsQueryKind m_kind;
    const std::uint32_t m_maxResults;
    std::uint32_t m_raysShot = 0; ///< queries of every kind since the last Execute
    std::uint32_t m_nbResults = 0;
    std::uint32_t m_nbHits = 0;
    bool m_hasDroppedHits = false;
};

} // namespace Vorl
