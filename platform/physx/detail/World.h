#pragma once

#include "Body.h"
#include "Solver.h"

#include <btBulletDynamicsCommon.h>

namespace physx::detail
{

class PairCache final : public btHashedOverlappingPairCache
{
public:
    // Simulation::Bury has done these for all bodies at once.
    void cleanProxyFromPairs( btBroadphaseProxy*, btDispatcher* ) override {}

    void removeOverlappingPairsContainingProxy( btBroadphaseProxy*, btDispatcher* ) override {}
};

struct PairFilter final : btOverlapFilterCallback
{
    bool needBroadphaseCollision( btBroadphaseProxy* first, btBroadphaseProxy* second ) const override
    {
        return Body::Of( *first ).Meets( Body::Of( *second ) );
    }
};

/// Finds the contacts of bodies that are near each other, always from the side of the lower name, and of many pairs at
/// once. The order in which it makes their manifolds plays no part.
class Dispatcher final : public btCollisionDispatcher
{
public:
    Dispatcher( btCollisionConfiguration& configuration, const PxParallelRunner& runner );

    bool needsCollision( const btCollisionObject* a, const btCollisionObject* b ) override;
    void dispatchAllCollisionPairs(
        btOverlappingPairCache* pairs, const btDispatcherInfo& info, btDispatcher* ) override;

    btPersistentManifold* getNewManifold( const btCollisionObject* a, const btCollisionObject* b ) override;
    void releaseManifold( btPersistentManifold* manifold ) override;
    void* allocateCollisionAlgorithm( int size ) override;
    void freeCollisionAlgorithm( void* algorithm ) override;

    bool includesSleepers = false;

private:
    const PxParallelRunner& m_runner;
    std::mutex m_mutex; ///< guards Bullet's lists
};

/// What the world is made of, and so has to be there before it.
struct WorldParts
{
    PxParallelRunner runInParallel;
    btDefaultCollisionConfiguration configuration;
    Dispatcher dispatcher{ configuration, runInParallel };
    PairFilter filter;
    PairCache pairs;
    btDbvtBroadphase broadphase{ &pairs };
    Solver solver{ runInParallel };
};

/// Bullet's world, changed so that a step depends only on the bodies and their contacts: not on the order in
/// which they came, what the search for pairs remembers, or the threads. That lets a snapshot hold all that matters.
struct World final
    : WorldParts
    , btDiscreteDynamicsWorld
{
    explicit World( const PxParallelRunner& runner );

    void Step( float seconds, std::vector<Body*>& moved );

private:
    /// Bodies are stopped by the layer's own sweeps, which also know those of several shapes.
    void createPredictiveContacts( btScalar ) override {}

    /// Bullet's own does all this for those that sleep as well. Gravity is the only force there is.
    void predictUnconstraintMotion( btScalar seconds ) override;

    /// Bodies wake and sleep together if they touch; for Bullet's own it is enough that they are a pair.
    void calculateSimulationIslands() override;

    void updateActivationState( btScalar seconds ) override;
};

} // namespace physx::detail
