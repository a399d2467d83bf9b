#include "World.h"

#include <mutex>
#include <utility>

#include <BulletCollision/CollisionDispatch/btSimulationIslandManager.h>

namespace physx::detail
{

namespace
{

/// Bullet multiplies the values of the two sides, so that no ball would bounce off dull ground.
void CombineMaterialsByMean()
{
    using Side = const btCollisionObject*;
    gCalculateCombinedFrictionCallback = []( Side a, Side b )
    { return ( a->getFriction() + b->getFriction() ) / 2; };
    gCalculateCombinedRestitutionCallback = []( Side a, Side b )
    { return ( a->getRestitution() + b->getRestitution() ) / 2; };
}

void FindContacts( btBroadphasePair& pair, btCollisionDispatcher& dispatcher, const btDispatcherInfo& info )
{
    const btBroadphaseProxy &a = *pair.m_pProxy0, &b = *pair.m_pProxy1;
    if ( AreNear( a, b ) )
    {
        btBroadphasePair ordered = pair;
        if ( Body::Of( b ).name < Body::Of( a ).name )
            std::swap( ordered.m_pProxy0, ordered.m_pProxy1 );
        btCollisionDispatcher::defaultNearCallback( ordered, dispatcher, info );
        pair.m_algorithm = ordered.m_algorithm;
    }
    else if ( btCollisionAlgorithm* algorithm = std::exchange( pair.m_algorithm, nullptr ) )
    {
        // Its manifolds go with it. Even an empty one would let a kinematic body wake the other.
        algorithm->~btCollisionAlgorithm();
        dispatcher.freeCollisionAlgorithm( algorithm );
    }
}

} // namespace

Dispatcher::Dispatcher( btCollisionConfiguration& configuration )
    : btCollisionDispatcher( &configuration )
{
    setNearCallback( FindContacts );
}

bool Dispatcher::needsCollision( const btCollisionObject* a, const btCollisionObject* b )
{
    return includesSleepers || a->isActive() || b->isActive();
}

World::World()
    : btDiscreteDynamicsWorld( &dispatcher, &broadphase, &solver, &configuration )
{
    static std::once_flag once;
    std::call_once( once, CombineMaterialsByMean );
    pairs.setOverlapFilterCallback( &filter );
    setForceUpdateAllAabbs( false );
    getDispatchInfo().m_useContinuous = false;    // a body's box follows from its pose alone
    getSolverInfo().m_minimumSolverBatchSize = 1; // the solver makes its own batches
    // Without these a heap never comes to rest.
    getSolverInfo().m_solverMode |= SOLVER_USE_2_FRICTION_DIRECTIONS | SOLVER_RANDMIZE_ORDER;
}

void World::Step( float seconds, std::uint32_t number, std::vector<Body*>& moved )
{
    // Spread, as Bullet's generator gives like numbers for seeds that lie close together.
    solver.seed = number * 0x9E3779B9u;
    internalSingleStepSimulation( seconds );
    moved.clear();
    for ( int i = 0; i < m_nonStaticRigidBodies.size(); ++i )
        if ( btRigidBody* body = m_nonStaticRigidBodies[i]; body->isActive() )
            moved.push_back( static_cast<Body*>( body ) );
}

void World::predictUnconstraintMotion( btScalar seconds )
{
    for ( int i = 0; i < m_nonStaticRigidBodies.size(); ++i )
        if ( Body& body = static_cast<Body&>( *m_nonStaticRigidBodies[i] ); body.isActive() )
        {
            body.clearForces();
            body.applyGravity();
            body.Damp( seconds );
            body.predictIntegratedTransform( seconds, body.getInterpolationWorldTransform() );
        }
}

void World::calculateSimulationIslands()
{
    int count = 0;
    for ( int i = 0; i < m_collisionObjects.size(); ++i )
        if ( btCollisionObject& body = *m_collisionObjects[i]; !body.isStaticOrKinematicObject() )
            body.setIslandTag( count++ );
    m_islandManager->initUnionFind( count );
    for ( int i = 0; i < dispatcher.getNumManifolds(); ++i )
    {
        const btPersistentManifold& manifold = *dispatcher.getManifoldByIndexInternal( i );
        const btCollisionObject &a = *manifold.getBody0(), &b = *manifold.getBody1();
        if ( manifold.getNumContacts() > 0 && a.mergesSimulationIslands() && b.mergesSimulationIslands() )
            m_islandManager->getUnionFind().unite( a.getIslandTag(), b.getIslandTag() );
    }
    m_islandManager->storeIslandActivationState( this );
}

void World::updateActivationState( btScalar seconds )
{
    for ( int i = 0; i < m_nonStaticRigidBodies.size(); ++i )
        if ( Body& body = static_cast<Body&>( *m_nonStaticRigidBodies[i] ); body.isActive() )
            body.CountRest( seconds );
        else
            body.Halt();
}

} // namespace physx::detail
