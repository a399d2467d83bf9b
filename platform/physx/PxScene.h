#pragma once

#include "PxRigidActor.h"

#include <functional>
#include <mutex>
#include <shared_mutex>

namespace physx
{

/// Calls a function with each number below a count, on any threads, and returns when all is done.
using PxParallelRunner = std::function<void( std::size_t, const std::function<void( std::size_t )>& )>;

struct PxSceneDesc
{
    PxVec3 gravity{ 0, -9.81f, 0 };
    float bounceThresholdVelocity = 2; ///< slower contacts do not bounce
    void* userData = nullptr;
    PxParallelRunner runInParallel; ///< shares out the steps, which end the same on any number of threads
};

/// Actors that move and meet, and the questions that can be asked about them. Steps and changes take the write
/// lock by themselves. Whoever asks holds the read lock, which any number of threads share, but none takes twice.
///
///     scene.simulate( 1 / 60.f );
///     const PxSceneReadLock lock( scene );
///     PxHitBuffer hits;
///     scene.raycast( eye, forward, 100, hits );
class PxScene
{
public:
    explicit PxScene( const PxSceneDesc& desc = {} );

    /// Takes the actors that are left along; controllers and batch queries have to go before.
    ~PxScene();

    /// Null if the description is not valid.
    PxRigidActor* createActor( const PxActorDesc& desc );

    std::size_t getNbActors() const { return m_actors.size(); }

    void setGravity( const PxVec3& gravity );

    /// Takes so many steps, over which kinematic actors go evenly to their targets. If those were set for a moment
    /// that is `stepsAhead` after the last step, the rest of the way is left to the next call.
    void simulate( float stepSeconds, int steps = 1, float stepsAhead = 0 );

    /// What descriptions do not tell of the actors that have names: contacts, sleep, and poses to the last digit.
    std::vector<char> takeSnapshot();

    /// Lets actors that were made anew go on exactly as those of the same names did; one that was made elsewhere
    /// counts as moved there. False, and nothing changes, if the bytes are damaged.
    bool restoreSnapshot( std::span<const char> snapshot );

    // Directions are of unit length. What is not finite or not valid meets nothing.
    void raycast( const PxVec3& origin, const PxVec3& direction, float distance, PxHitBuffer& hits,
        PxHitFlags flags = PxHitFlag::eDEFAULT, const PxQueryFilter& filter = {} ) const;
    void sweep( const PxGeometryHolder& geometry, const PxTransform& pose, const PxVec3& direction,
        float distance, PxHitBuffer& hits, PxHitFlags flags = PxHitFlag::eDEFAULT,
        const PxQueryFilter& filter = {}, float inflation = 0 ) const;
    void overlap( const PxGeometryHolder& geometry, const PxTransform& pose, PxHitBuffer& hits,
        const PxQueryFilter& filter = {} ) const;

    void lockRead() const;

    void unlockRead() const { m_lock.unlock_shared(); }

    void lockWrite() const;

    void unlockWrite() const { m_lock.unlock(); }

    void* userData = nullptr;

private:
    friend class PxRigidActor;

    void destroyActor( PxRigidActor& actor );

    mutable std::shared_mutex m_lock;
    mutable std::mutex
        m_turn; ///< held by a writer that waits, so that new readers cannot keep it out for ever
    std::unique_ptr<detail::QueryTree> m_tree;
    std::unique_ptr<detail::Simulation> m_simulation;
    std::vector<std::unique_ptr<PxRigidActor>> m_actors;
};

template<auto Lock, auto Unlock>
class PxSceneLock
{
public:
    explicit PxSceneLock( const PxScene& scene )
        : m_scene( scene )
    {
        ( scene.*Lock )();
    }

    PxSceneLock( const PxSceneLock& ) = delete;

    ~PxSceneLock() { ( m_scene.*Unlock )(); }

private:
    const PxScene& m_scene;
};

using PxSceneReadLock = PxSceneLock<&PxScene::lockRead, &PxScene::unlockRead>;
using PxSceneWriteLock = PxSceneLock<&PxScene::lockWrite, &PxScene::unlockWrite>;

} // namespace physx
