#include "Simulation.h"

#include "Parallel.h"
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

/// How much of that a corner which has gone through a surface stays in it.
constexpr float cSunkShare = 0.05f;

/// A kinematic actor that would have to go faster is put where it is wanted, and pushes nothing on its way.
constexpr float cFastestPush = 100;

void RunInSequence( std::size_t count, const std::function<void( std::size_t )>& function )
{
    for ( std::size_t i = 0; i < count; ++i )
        function( i );
}

/// So many bodies are worth the way to another thread.
constexpr std::size_t cChunk = 64;

bool Blocks( const PxShape& shape, const Body& other, const Body& mover )
{
    const btVector3& velocity = mover.getLinearVelocity();
    const bool fliesAlong = 2 * other.getLinearVelocity().dot( velocity ) > velocity.length2();
    return &other != &mover && !fliesAlong && !shape.isTrigger() && mover.Meets( other );
}

} // namespace

Simulation::Simulation( const PxSceneDesc& desc, const QueryTree& tree )
    : m_tree( tree )
    , m_world( std::make_unique<World>( desc.runInParallel ? desc.runInParallel : RunInSequence ) )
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
        if ( linear.length2() > cFastestPush * cFastestPush )
        {
            Teleport( *body, body->actor->getGlobalPose() );
            linear = angular = { 0, 0, 0 };
            body->hasNewTarget = false;
        }
        body->setLinearVelocity( linear );
        body->setAngularVelocity( angular );
        body->forceActivationState( ACTIVE_TAG ); // which wakes what it touches
    }
    for ( int left = steps; left > 0; --left )
    {
        m_world->Step( stepSeconds, m_moved );
        for ( Body* body : m_moved )
            KeepInRange( *body );
        ForEach( m_world->runInParallel, m_moved.size(), cChunk,
            [&]( std::size_t i ) { StopAtObstacles( *m_moved[i] ); } );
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

void Simulation::KeepInRange( Body& body )
{
    const PxTransform pose = body.GetActorPose();
    if ( pose.isValid() && pose.p.abs().maxElement() <= PxMaxExtent )
        return;
    // It would spoil the search trees for everybody.
    body.SetActorPose( body.actor->getGlobalPose() );
    body.Halt();
}

void Simulation::StopAtObstacles( Body& body ) const
{
    /// The solid shapes that the body has contacts with, but for those that fly along with it.
    struct Obstacles final : PxQueryFilterCallback
    {
        PxQueryHitType::Enum preFilter(
            const PxFilterData&, const PxShape* shape, const PxRigidActor* actor, PxHitFlags& ) override
        {
            return Blocks( *shape, *actor->m_body, *mover ) ? PxQueryHitType::eBLOCK : PxQueryHitType::eNONE;
        }

        const Body* mover = nullptr;
    } obstacles;

    obstacles.mover = &body;
    const PxTransform reached = body.GetActorPose();
    PxTransform pose = reached;
    for ( const BodyShape& solid : body.GetSolids() )
    {
        LiftCorners( body, solid, pose );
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
        if ( hits.hasBlock && -way.dot( hits.block.normal ) > solid.innerRadius * ( 1 - cSweptRadius ) )
            pose.p -= way * ( 1 - std::max( hits.block.distance, 0.f ) / length );
    }
    if ( pose != reached )
        body.SetActorPose( pose );
}

void Simulation::LiftCorners( const Body& body, const BodyShape& solid, PxTransform& pose ) const
{
    const PxTransform from = body.actor->getGlobalPose() * solid.pose;
    const float slowWay = solid.innerRadius * cFastWay;
    // No corner goes farther than this.
    const float turn =
        std::sqrt( std::max( 2 - 2 * std::abs( ( pose * solid.pose ).q.dot( from.q ) ), 0.f ) );
    if ( ( pose.transform( solid.pose.p ) - from.p ).magnitude() + 2 * solid.outerRadius * turn <= slowWay )
        return;
    PxBounds3 ways;
    for ( const PxVec3& corner : solid.corners )
    {
        const PxVec3 start = from.transform( corner ), end = pose.transform( solid.pose.transform( corner ) );
        if ( ( end - start ).magnitudeSquared() > slowWay * slowWay )
        {
            ways.include( start );
            ways.include( end );
        }
    }
    if ( ways.minimum.x > ways.maximum.x )
        return;
    m_tree.VisitSurfaces( ways,
        [&]( const PxShape& surface )
        {
            if ( !Blocks( surface, *surface.getActor()->m_body, body ) )
                return;
            for ( const PxVec3& corner : solid.corners )
            {
                const PxVec3 start = from.transform( corner ),
                             end = pose.transform( solid.pose.transform( corner ) ), way = end - start;
                const float length = way.magnitude();
                if ( !( length > slowWay ) )
                    continue;
                PxQueryHit first{ .distance = length };
                Raycast( { start, way / length, length }, surface.getGeometry(), surface.getGlobalPose(),
                    [&]( const PxQueryHit& hit ) { first = hit.distance < first.distance ? hit : first; } );
                // Not all the way: what no longer touches would fall on, faster and faster.
                const float depth = first.normal.dot( first.position - end );
                pose.p += first.normal * std::max( depth - solid.innerRadius * cSunkShare, 0.f );
            }
        } );
}

} // namespace physx::detail
