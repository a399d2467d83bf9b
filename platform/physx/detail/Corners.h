#pragma once

#include "../PxConvexMesh.h"

#include <BulletCollision/CollisionDispatch/btConvexConvexAlgorithm.h>
#include <BulletCollision/CollisionShapes/btConvexHullShape.h>

class btCollisionDispatcher;

namespace physx::detail
{

/// A hull that knows its sides.
struct HullShape final : btConvexHullShape
{
    std::vector<PxPlane> sides;
};

/// Finds the contacts of two convex shapes, or of one with a triangle or a plane. Bullet finds one in each step, on which
/// small things tremble and roll for ever. Here each corner that lies on a side of the other shape has its own at once,
/// and so have the ends of a capsule. Bullet is asked only where edges meet.
class CornerAlgorithm final : public btConvexConvexAlgorithm
{
public:
    using Side = const btCollisionObjectWrapper*;

    /// Has a dispatcher use it, but for two boxes or two spheres, which Bullet knows well.
    static void Register( btCollisionDispatcher& dispatcher );

    CornerAlgorithm( const btCollisionAlgorithmConstructionInfo& info, Side first, Side second );
    ~CornerAlgorithm() override;

    void processCollision(
        Side first, Side second, const btDispatcherInfo& info, btManifoldResult* result ) override;

    void getAllContactManifolds( btManifoldArray& manifolds ) override;

private:
    CornerAlgorithm( const btCollisionAlgorithmConstructionInfo& info, Side first, Side second,
        btPersistentManifold& contacts );

    btPersistentManifold& m_contacts;
    const bool m_ownsContacts; ///< the triangles of a surface share theirs
};

} // namespace physx::detail
