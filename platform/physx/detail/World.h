#pragma once

#include "../PxVisitor.h"
#include "Body.h"
#include "Solver.h"

#include <atomic>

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

/// Lets contacts of many pairs be found at once: it shares no lists and no pools between threads, as Bullet's own does.
class Dispatcher final : public btCollisionDispatcher
{
public:
    using btCollisionDispatcher::btCollisionDispatcher;

    /// World::FindContacts has seen to that. Bullet would make no manifolds for sleepers.
    bool needsCollision( const btCollisionObject*, const btCollisionObject* ) override { return true; }

    btPersistentManifold* getNewManifold( const btCollisionObject* a, const btCollisionObject* b ) override;
    void releaseManifold( btPersistentManifold* manifold ) override;
    void* allocateCollisionAlgorithm( int size ) override;
    void freeCollisionAlgorithm( void* algorithm ) override;
};

/// The dispatcher does without Bullet's pools, which would take megabytes.
struct SmallestPools : btDefaultCollisionConstructionInfo
{
    SmallestPools() { m_defaultMaxPersistentManifoldPoolSize = m_defaultMaxCollisionAlgorithmPoolSize = 1; }
};

/// What the world is made of, and so has to be there before it.
struct WorldParts
{
    PxParallelRunner runInParallel;
    btDefaultCollisionConfiguration configuration{ SmallestPools() };
    Dispatcher dispatcher{ &configuration };
    PairFilter filter;
    PairCache pairs;
    btDbvtBroadphase broadphase{ &pairs };
    Solver solver{ runInParallel };
};

/// Bullet's world, with a step of its own that is shared out over threads. It depends only on the bodies and their
/// contacts: not on the order in which they came, what the search for pairs remembers, or the threads. That lets a
/// snapshot hold all that matters.
class World final
    : public WorldParts
    , public btDiscreteDynamicsWorld
{
public:
    explicit World( const PxParallelRunner& runner );

    /// Finds how fast the bodies are after a step: `GetAwake` tells which, and `Move` takes them along.
    void Solve( float seconds );

    std::span<Body* const> GetAwake() const { return m_awake; }

    /// Whether a body touches what is moved by hand, directly or over others.
    bool IsPressed( const Body& body ) { return m_islands.IsPressed( body.GetMotion() ); }

    void Move( Body& body ) const;

    /// Has a function move each of these bodies, many at once.
    void MoveByHand( std::span<Body* const> bodies, PxVisitor<Body&> move );

    /// Sleepers keep the contacts that they had, and who has moved apart loses them, unless all are asked for expressly.
    void FindContacts( bool amongAll = false );

private:
    Body& GetBody( std::size_t motion ) const
    {
        return static_cast<Body&>( *m_nonStaticRigidBodies[int( motion - 1 )] );
    }

    /// Finds who is awake, and who is near whom.
    void Prepare();

    /// For bodies whose boxes have left their leaves in the search tree: moves those, and looks for new pairs.
    void FindPairs( std::span<Body* const> bodies );

    void FindContacts( btBroadphasePair& pair );
    void Forget( btBroadphasePair& pair );

    /// Adds the touches of a pair to a list.
    void Note( const btBroadphasePair& pair, btManifoldArray& manifolds, std::vector<Touch>& touches );

    /// Wakes and puts to sleep.
    void JoinIslands();

    std::vector<Body*> m_awake;
    std::vector<Motion> m_motions; ///< of each body that can move, after that of all others
    std::vector<std::vector<Touch>> m_found;
    std::atomic<bool> m_meetsSleepers = false;

    std::vector<std::uint8_t> m_marks; ///< of each body that can move
    Islands m_islands;
    std::vector<Touch> m_touches;
};

} // namespace physx::detail
