#include "Simulation.h"

#include <mutex>
#include <utility>

#include <btBulletDynamicsCommon.h>

namespace physx::detail
{

namespace
{

/// So many removed bodies wait for the next step at most.
constexpr std::size_t cMostRemoved = 1024;

/// In shares of a shape's inner radius: the way in one step from which on it may pass things, and the sphere that
/// is swept for it, so small that the shape has a contact where the sphere stops.
constexpr float cFastWay = 0.5f;
constexpr float cSweptRadius = 0.8f;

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

/// What the world is made of, and so has to be there before it.
struct WorldParts
{
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher{ &configuration };
    PairFilter filter;
    PairCache pairs;
    btDbvtBroadphase broadphase{ &pairs };
    btSequentialImpulseConstraintSolver solver;
};

/// Bullet multiplies the values of the two sides, so that no ball would bounce off dull ground.
void CombineMaterialsByMean()
{
    using Side = const btCollisionObject*;
    gCalculateCombinedFrictionCallback = []( Side a, Side b )
    { return ( a->getFriction() + b->getFriction() ) / 2; };
    gCalculateCombinedRestitutionCallback = []( Side a, Side b )
    { return ( a->getRestitution() + b->getRestitution() ) / 2; };
}

} // namespace

struct Simulation::World final
    : WorldParts
    , btDiscreteDynamicsWorld
{
    World()
        : btDiscreteDynamicsWorld( &dispatcher, &broadphase, &solver, &configuration )
    {
        pairs.setOverlapFilterCallback( &filter );
        setForceUpdateAllAabbs( false );
        // Without these a heap never comes to rest.
        getSolverInfo().m_solverMode |= SOLVER_USE_2_FRICTION_DIRECTIONS | SOLVER_RANDMIZE_ORDER;
    }

    /// Bodies are stopped by the layer's own sweeps, which also know those of several shapes.
    void createPredictiveContacts( btScalar ) override {}

    /// Bullet's own does all this for those that sleep as well. Gravity is the only force there is.
    void predictUnconstraintMotion( btScalar seconds ) override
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

    void Step( float seconds, std::vector<Body*>& moved )
    {
        internalSingleStepSimulation( seconds );
        moved.clear();
        for ( int i = 0; i < m_nonStaticRigidBodies.size(); ++i )
            if ( btRigidBody* body = m_nonStaticRigidBodies[i]; body->isActive() )
                moved.push_back( static_cast<Body*>( body ) );
    }
};

Simulation::Simulation( const PxSceneDesc& desc, const QueryTree& tree )
    : m_tree( tree )
    , m_world( std::make_unique<World>() )
{
    static std::once_flag once;
    std::call_once( once, CombineMaterialsByMean );
    m_world->setGravity( ToBullet( desc.gravity ) );
    m_world->getSolverInfo().m_restitutionVelocityThreshold = desc.bounceThresholdVelocity;
}

Simulation::~Simulation()
{
    Bury();
}

void Simulation::Add( Body& body )
{
    m_world->addRigidBody( &body );
}

void Simulation::Remove( std::unique_ptr<Body> body )
{
    body->actor = nullptr;
    body->contacts.groups = 0; // it wakes those that it has met, but no newcomer
    m_removed.push_back( std::move( body ) );
    if ( m_removed.size() >= cMostRemoved )
        Bury();
}

void Simulation::Bury()
{
    struct Separator final : btOverlapCallback
    {
        bool processOverlap( btBroadphasePair& pair ) override
        {
            Body &a = Body::Of( *pair.m_pProxy0 ), &b = Body::Of( *pair.m_pProxy1 );
            if ( a.actor && b.actor )
                return false;
            a.activate();
            b.activate();
            return true;
        }
    } separator;

    if ( m_removed.empty() )
        return;
    m_world->pairs.processAllOverlappingPairs( &separator, &m_world->dispatcher );
    std::erase_if( m_steered, []( const Body* body ) { return !body->actor; } );
    for ( const auto& body : m_removed )
        m_world->removeRigidBody( body.get() );
    m_removed.clear();
}

void Simulation::WakeAround( const Body& body )
{
    struct Waker final : btBroadphaseAabbCallback
    {
        bool process( const btBroadphaseProxy* proxy ) override
        {
            if ( Body::Of( *proxy ).Meets( *cause ) )
                Body::Of( *proxy ).activate();
            return true;
        }

        const Body* cause = nullptr;
    } waker;

    waker.cause = &body;
    const btBroadphaseProxy& proxy = *body.getBroadphaseHandle();
    m_world->broadphase.aabbTest( proxy.m_aabbMin, proxy.m_aabbMax, waker );
}

void Simulation::Teleport( Body& body, const PxTransform& pose )
{
    WakeAround( body );
    body.SetActorPose( pose );
    body.activate();
    m_world->updateSingleAabb( &body );
    WakeAround( body );
}

void Simulation::Steer( Body& body )
{
    body.hasNewTarget = true;
    if ( !std::exchange( body.isSteered, true ) )
        m_steered.push_back( &body );
}

void Simulation::SetGravity( const PxVec3& gravity )
{
    if ( FromBullet( m_world->getGravity() ) == gravity )
        return;
    // Bullet passes over those that sleep.
    for ( int i = 0; i < m_world->getNumCollisionObjects(); ++i )
        m_world->getCollisionObjectArray()[i]->activate();
    m_world->setGravity( ToBullet( gravity ) );
}

void Simulation::Run( float stepSeconds, int steps, float stepsAhead )
{
    Bury();
    // Going all the way in the steps that a frame happens to have would jolt whatever rides on it.
    const auto stepsLeft = [&]( const Body& body, int left )
    { return float( left ) + ( body.hasNewTarget ? stepsAhead : 0 ); };
    for ( Body* body : m_steered )
    {
        btVector3 linear, angular;
        btTransformUtil::calculateVelocity( body->getWorldTransform(),
            body->GetFrameAt( body->actor->getGlobalPose() ), stepSeconds * stepsLeft( *body, steps ), linear,
            angular );
        body->setLinearVelocity( linear );
        body->setAngularVelocity( angular );
        body->forceActivationState( ACTIVE_TAG ); // which wakes what it touches
    }
    for ( int left = steps; left > 0; --left )
    {
        // Spread, as Bullet's generator gives like numbers for seeds that lie close together.
        m_world->solver.setRandSeed( std::uint32_t( stepCount++ * 0x9E3779B9u ) );
        m_world->Step( stepSeconds, m_moved );
        for ( Body* body : m_moved )
            StopAtObstacles( *body );
        for ( Body* body : m_moved )
        {
            body->actor->m_previousPose = body->actor->getGlobalPose();
            body->actor->place( body->GetActorPose() );
        }
        for ( Body* body : m_steered )
            body->SetActorPose( interpolate(
                body->GetActorPose(), body->actor->getGlobalPose(), 1 / stepsLeft( *body, left ) ) );
    }
    for ( Body* body : m_steered )
    {
        body->setLinearVelocity( { 0, 0, 0 } );
        body->setAngularVelocity( { 0, 0, 0 } );
        body->isSteered = std::exchange( body->hasNewTarget, false ) && stepsAhead > 0;
        if ( !body->isSteered )
            body->SetActorPose( body->actor->getGlobalPose() );
        body->forceActivationState( ISLAND_SLEEPING );
        m_world->updateSingleAabb( body );
    }
    std::erase_if( m_steered, []( const Body* body ) { return !body->isSteered; } );
}

void Simulation::StopAtObstacles( Body& body ) const
{
    /// The solid shapes that the body has contacts with, but for those that fly along with it.
    struct Obstacles final : PxQueryFilterCallback
    {
        PxQueryHitType::Enum preFilter(
            const PxFilterData&, const PxShape* shape, const PxRigidActor* actor, PxHitFlags& ) override
        {
            const Body& other = *actor->m_body;
            const btVector3& velocity = mover->getLinearVelocity();
            const bool fliesAlong = 2 * other.getLinearVelocity().dot( velocity ) > velocity.length2();
            return &other == mover || fliesAlong || shape->isTrigger() || !mover->Meets( other )
                       ? PxQueryHitType::eNONE
                       : PxQueryHitType::eBLOCK;
        }

        const Body* mover = nullptr;
    } obstacles;

    obstacles.mover = &body;
    PxTransform pose = body.GetActorPose();
    if ( !pose.isValid() || pose.p.abs().maxElement() > PxMaxExtent )
    {
        // It would spoil the search trees for everybody.
        body.SetActorPose( body.actor->getGlobalPose() );
        body.setLinearVelocity( { 0, 0, 0 } );
        body.setAngularVelocity( { 0, 0, 0 } );
        return;
    }
    for ( const BodyShape& solid : body.GetSolids() )
    {
        const PxVec3 from = body.actor->getGlobalPose().transform( solid.pose.p );
        const PxVec3 way = pose.transform( solid.pose.p ) - from;
        const float length = way.magnitude();
        if ( !( length > solid.innerRadius * cFastWay ) )
            continue;
        const PxGeometryHolder sphere = PxSphereGeometry{ solid.innerRadius * cSweptRadius };
        PxHitBuffer hits;
        m_tree.Sweep( { sphere, { from } }, way / length, length, hits,
            PxHitFlag::eMTD | PxHitFlag::eENTERING, { {}, &obstacles } );
        // What only grazes is left to the contacts.
        if ( !hits.hasBlock || -way.dot( hits.block.normal ) <= solid.innerRadius * ( 1 - cSweptRadius ) )
            continue;
        pose.p -= way * ( 1 - std::max( hits.block.distance, 0.f ) / length );
        body.SetActorPose( pose );
    }
}

} // namespace physx::detail
