#pragma once

#include "PxGeometry.h"
#include "PxQuery.h"

struct btDbvtNode;

namespace physx
{

namespace detail
{
class QueryTree;
}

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

    PxRigidActor* m_actor;
    PxShapeDesc m_desc;
    PxTransform m_globalPose;
    btDbvtNode* m_leaf = nullptr;
};

} // namespace physx
