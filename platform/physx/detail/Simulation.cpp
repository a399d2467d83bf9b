#include "Simulation.h"

#include "World.h"

#include <utility>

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

} // namespace

Simulation::Simulation( const PxSceneDesc& desc, const QueryTree& tree )
    : m_tree( tree )
    , m_world( std::make_unique<World>() )
{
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
    // As after any step: one that is made asleep must not differ from one that fell asleep.
    m_world->updateSingleAabb( &body );
    body.applyGravity();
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
            if ( AreNear( *pair.m_pProxy0, *pair.m_pProxy1 ) )
            {
                a.activate();
                b.activate();
            }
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
            if ( AreNear( *proxy, *cause->getBroadphaseHandle() ) && Body::Of( *proxy ).Meets( *cause ) )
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
        m_world->Step( stepSeconds, stepCount++, m_moved );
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
        body->Halt();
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
        body.Halt();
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
