#pragma once

#include "PxGeometry.h"
#include "PxQuery.h"

namespace physx
{

namespace detail
{
class QueryTree;
class ShapeTree;
} // namespace detail

struct PxShapeDesc
{
    PxGeometryHolder geometry;
    PxTransform localPose;
    PxFilterData queryFilterData;
    bool isTrigger = false; ///< found by queries, but stops nobody
};

/// One geometry of an actor, made and destroyed with it. Hits and filters name it.
class PxShape
{
public:
    PxShape( PxRigidActor& actor, const PxShapeDesc& desc )
        : m_actor( &actor )
        , m_desc( desc )
    {
    }

    PxRigidActor* getActor() const { return m_actor; }

    const PxGeometryHolder& getGeometry() const { return m_desc.geometry; }

    const PxTransform& getLocalPose() const { return m_desc.localPose; }

    const PxTransform& getGlobalPose() const { return m_globalPose; }

    const PxFilterData& getQueryFilterData() const { return m_desc.queryFilterData; }

    bool isTrigger() const { return m_desc.isTrigger; }

private:
    friend class detail::QueryTree;
    friend class detail::ShapeTree;

    static constexpr std::uint32_t cNoLeaf = ~0u;

    PxRigidActor* m_actor;
    PxShapeDesc m_desc;
    PxTransform m_globalPose;
    std::uint32_t m_leaf = cNoLeaf; ///< its place in the search tree
};

} // namespace physx
