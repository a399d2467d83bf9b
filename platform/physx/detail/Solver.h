#pragma once

#include "../PxScene.h"
#include "../PxVisitor.h"
#include "Contact.h"

#include <BulletDynamics/ConstraintSolver/btConstraintSolver.h>

namespace physx::detail
{

/// Solves contacts side by side, in an order that follows from the bodies' names and the age of their contacts alone.
/// It is another one in each step, as stacks lean towards what is always solved first. It is given the islands one by
/// one. When it has all, it takes small ones together, each lot on one thread. A large one is shared out in colours:
/// no two pairs of a colour share a body that moves, so that they can be solved at once.
class Solver final : public btConstraintSolver
{
public:
    explicit Solver( const PxParallelRunner& runner )
        : m_runner( runner )
    {
    }

    btScalar solveGroup( btCollisionObject** bodies, int bodyCount, btPersistentManifold** manifolds,
        int manifoldCount, btTypedConstraint**, int, const btContactSolverInfo&, btIDebugDraw*,
        btDispatcher* ) override;

    void allSolved( const btContactSolverInfo& info, btIDebugDraw* ) override;

    void reset() override {}

    btConstraintSolverType getSolverType() const override { return BT_SEQUENTIAL_IMPULSE_SOLVER; }

private:
    struct Pair
    {
        btPersistentManifold* manifold;
        std::uint32_t a, b; ///< motions
        std::uint32_t firstContact, contactCount;
        std::uint64_t order;
    };

    /// Ranges of the lists below.
    struct Island
    {
        std::uint32_t firstBody, endBody, firstPair, endPair;
    };

    std::uint32_t FindMotion( const btCollisionObject& object );

    /// Changes how the two of a pair move, but for one that has no mass to move: others may read that meanwhile.
    void Change( const Pair& pair, PxVisitor<Motion&, Motion&> change );

    void Begin( const Pair& pair, const btContactSolverInfo& info );
    void Solve( const Pair& pair, std::size_t round, void ( Contact::*solve )( Motion&, Motion& ) );

    /// Puts pairs in order, and their contacts too.
    void Sort( std::span<Pair> pairs );
    void End( const Pair& pair );

    void SolveLot( std::span<const Island> islands, const btContactSolverInfo& info );
    void SolveLarge( const Island& island, const btContactSolverInfo& info );

    /// Answers how many pairs each colour has.
    std::vector<std::size_t> SortByColour( const Island& island );

    const PxParallelRunner& m_runner;
    std::vector<Island> m_islands;
    std::vector<Body*> m_bodies;
    std::vector<Motion> m_motions; ///< of the bodies, and of what they touch that has no mass to move
    std::vector<Pair> m_pairs;
    std::vector<Contact> m_contacts;
    std::uint32_t m_contactCount = 0;
};

} // namespace physx::detail
