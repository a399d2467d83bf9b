#pragma once

#include <cstdint>
#include <vector>

#include <BulletDynamics/ConstraintSolver/btSequentialImpulseConstraintSolver.h>

namespace physx::detail
{

/// Solves contacts in an order that follows from the bodies' names and the seed alone. It is given the islands
/// one by one, and solves them in batches when it has all.
class Solver final : public btSequentialImpulseConstraintSolver
{
public:
    btScalar solveGroup( btCollisionObject** bodies, int bodyCount, btPersistentManifold** manifolds,
        int manifoldCount, btTypedConstraint**, int, const btContactSolverInfo&, btIDebugDraw*,
        btDispatcher* ) override;

    void allSolved( const btContactSolverInfo& info, btIDebugDraw* drawer ) override;

    std::uint32_t seed = 0;

private:
    struct Island
    {
        std::uint64_t name; ///< the lowest of its bodies
        std::uint32_t firstBody, bodyCount, firstManifold, manifoldCount;
    };

    std::vector<Island> m_islands;
    std::vector<btCollisionObject*> m_bodies, m_batchBodies;
    std::vector<btPersistentManifold*> m_manifolds, m_batchManifolds;
};

} // namespace physx::detail
