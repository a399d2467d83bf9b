#include "World.h"

#include "Parallel.h"
#include "Surface.h"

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

/// What Bullet's own function does, but for the contacts with surfaces.
void MeetInOrder( btBroadphasePair& pair, btCollisionDispatcher& dispatcher, const btDispatcherInfo& info )
{
    const Body &a = Body::Of( *pair.m_pProxy0 ), &b = Body::Of( *pair.m_pProxy1 );
    if ( !dispatcher.needsCollision( &a, &b ) )
        return;
    const btCollisionObjectWrapper first( nullptr, a.getCollisionShape(), &a, a.getWorldTransform(), -1, -1 ),
        second( nullptr, b.getCollisionShape(), &b, b.getWorldTransform(), -1, -1 );
    if ( !pair.m_algorithm )
        pair.m_algorithm = dispatcher.findAlgorithm( &first, &second, nullptr, BT_CONTACT_POINT_ALGORITHMS );
    if ( !pair.m_algorithm )
        return;
    SurfaceContacts contacts( &first, &second );
    pair.m_algorithm->processCollision( &first, &second, info, &contacts );
}

void FindContacts( btBroadphasePair& pair, btCollisionDispatcher& dispatcher, const btDispatcherInfo& info )
{
    const btBroadphaseProxy &a = *pair.m_pProxy0, &b = *pair.m_pProxy1;
    if ( AreNear( a, b ) )
    {
        btBroadphasePair ordered = pair;
        if ( Body::Of( b ).name < Body::Of( a ).name )
            std::swap( ordered.m_pProxy0, ordered.m_pProxy1 );
        MeetInOrder( ordered, dispatcher, info );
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

Dispatcher::Dispatcher( btCollisionConfiguration& configuration, const PxParallelRunner& runner )
    : btCollisionDispatcher( &configuration )
    , m_runner( runner )
{
}

void Dispatcher::dispatchAllCollisionPairs(
    btOverlappingPairCache* pairs, const btDispatcherInfo& info, btDispatcher* )
{
    constexpr std::size_t cChunk = 64;
    btBroadphasePair* const first = pairs->getOverlappingPairArrayPtr();
    ForEach( m_runner, std::size_t( pairs->getNumOverlappingPairs() ), cChunk,
        [&]( std::size_t pair ) { FindContacts( first[pair], *this, info ); } );
}

btPersistentManifold* Dispatcher::getNewManifold( const btCollisionObject* a, const btCollisionObject* b )
{
    const std::lock_guard lock( m_mutex );
    return btCollisionDispatcher::getNewManifold( a, b );
}

void Dispatcher::releaseManifold( btPersistentManifold* manifold )
{
    const std::lock_guard lock( m_mutex );
    btCollisionDispatcher::releaseManifold( manifold );
}

void* Dispatcher::allocateCollisionAlgorithm( int size )
{
    const std::lock_guard lock( m_mutex );
    return btCollisionDispatcher::allocateCollisionAlgorithm( size );
}

void Dispatcher::freeCollisionAlgorithm( void* algorithm )
{
    const std::lock_guard lock( m_mutex );
    btCollisionDispatcher::freeCollisionAlgorithm( algorithm );
}

bool Dispatcher::needsCollision( const btCollisionObject* a, const btCollisionObject* b )
{
    return includesSleepers || a->isActive() || b->isActive();
}

World::World( const PxParallelRunner& runner )
    : WorldParts{ runner }
    , btDiscreteDynamicsWorld( &dispatcher, &broadphase, &solver, &configuration )
{
    static std::once_flag once;
    std::call_once( once, CombineMaterialsByMean );
    pairs.setOverlapFilterCallback( &filter );
    setForceUpdateAllAabbs( false );
    getDispatchInfo().m_useContinuous = false;    // a body's box follows from its pose alone
    getSolverInfo().m_minimumSolverBatchSize = 1; // the solver takes islands together itself
}

void World::Step( float seconds, std::vector<Body*>& moved )
{
    internalSingleStepSimulation( seconds );
    moved.clear();
    for ( int i = 0; i < m_nonStaticRigidBodies.size(); ++i )
        if ( btRigidBody* body = m_nonStaticRigidBodies[i]; body->isActive() )
            moved.push_back( static_cast<Body*>( body ) );
}

void World::predictUnconstraintMotion( btScalar seconds )
{
    constexpr std::size_t cChunk = 256;
    ForEach( runInParallel, std::size_t( m_nonStaticRigidBodies.size() ), cChunk,
        [&]( std::size_t i )
        {
            Body& body = static_cast<Body&>( *m_nonStaticRigidBodies[int( i )] );
            if ( !body.isActive() )
                return;
            body.clearForces();
            body.applyGravity();
            body.Damp( seconds );
            body.predictIntegratedTransform( seconds, body.getInterpolationWorldTransform() );
        } );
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
