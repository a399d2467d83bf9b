#include "Simulation.h"

#include "Parallel.h"
#include "Pushes.h"
#include "World.h"

#include <optional>
#include <utility>

namespace physx::detail
{

namespace
{

/// So many removed bodies wait for the next step at most.
constexpr std::size_t cMostRemoved = 1024;

/// So many surfaces it may pass along in one step, and from one to the next with this share of its way towards that.
constexpr int cMostPassed = 8;
constexpr float cGentleBend = 0.1f;

/// How much of that a corner which has gone through a surface stays in it.
constexpr float cSunkShare = 0.05f;

/// How far from a wall the centre of a body is kept, so that the next way does not begin behind it.
constexpr float cKeptInside = 1e-3f;

/// A kinematic actor that would have to go faster is put where it is wanted, and pushes nothing on its way.
constexpr float cFastestPush = 100;

/// One whose surface comes towards a thing no faster than this does not go over it.
constexpr float cLeastComing = 0.01f;

/// As seen from what turns, ways are crooked, the more the larger it is. Where the ends of one turn by more than this in
/// a step, in metres times radians, it passes over nothing: things would jump to it, or go along without any speed.
constexpr float cMostCrooked = 0.01f;

void RunInSequence( std::size_t count, const std::function<void( std::size_t )>& function )
{
    for ( std::size_t i = 0; i < count; ++i )
        function( i );
}

/// So many bodies are worth the way to another thread.
constexpr std::size_t cChunk = 32;
constexpr std::size_t cFastChunk = 4;

bool Blocks( const PxShape& shape, const Body& other, const Body& mover )
{
    const btVector3& velocity = mover.getLinearVelocity();
    const bool fliesAlong = 2 * other.getLinearVelocity().dot( velocity ) > velocity.length2();
    return &other != &mover && !fliesAlong && !shape.isTrigger() && mover.Meets( other );
}

} // namespace

/// The solid shapes that a body has contacts with, but for those that fly along with it; or only those of walls.
class Simulation::Obstacles final : public PxQueryFilterCallback
{
public:
    Obstacles( const Body& mover, bool areWalls )
        : m_mover( mover )
        , m_areWalls( areWalls )
    {
    }

    PxQueryHitType::Enum preFilter(
        const PxFilterData&, const PxShape* shape, const PxRigidActor* actor, PxHitFlags& ) override
    {
        const Body& other = *actor->m_body;
        const bool counts =
            m_areWalls ? IsWall( other ) : std::ranges::find( m_passed, &other ) == m_passed.end();
        return counts && Blocks( *shape, other, m_mover ) ? PxQueryHitType::eBLOCK : PxQueryHitType::eNONE;
    }

    /// Whether the mover goes on along what it has met, since that comes over it: see GiveWay. Then it meets that no more.
    /// A ball also rolls on along what moves aside.
    bool Passes( const PxQueryHit& hit )
    {
        const Body& other = *hit.actor->m_body;
        if ( !m_mover.isPressed || std::ranges::find( m_mover.pushers, &other ) == m_mover.pushers.end() )
            return false;
        const btVector3 velocity =
            other.getVelocityInLocalPoint( ToBullet( hit.position ) - other.getWorldTransform().getOrigin() );
        if ( !m_mover.GetSolids()[0].IsRound() && velocity.dot( ToBullet( hit.normal ) ) <= cLeastComing )
            return false;
        m_passed.push_back( &other );
        return true;
    }

private:
    /// To what is pushed, also what could be moved by hand and rests.
    bool IsWall( const Body& other ) const
    {
        const PxActorKind kind = other.actor->getKind();
        return kind == PxActorKind::eSTATIC ||
               ( kind == PxActorKind::eKINEMATIC && other.push == 0 && !m_mover.pushers.empty() );
    }

    const Body& m_mover;
    const bool m_areWalls;
    std::vector<const Body*> m_passed;
};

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
    if ( body.isKinematicObject() ) // which Bullet would file among what never moves
        body.getBroadphaseHandle()->m_collisionFilterGroup = btBroadphaseProxy::KinematicFilter;
    m_world->updateSingleAabb( &body );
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
        const float turn = angular.length() * stepSeconds,
                    swing = turn * body->getCollisionShape()->getAngularMotionDisc();
        body->push = swing * turn <= cMostCrooked ? linear.length() * stepSeconds + swing : 0;
        body->forceActivationState( ACTIVE_TAG ); // which wakes what it touches
    }
    for ( int left = steps; left > 0; --left )
    {
        m_world->Solve( stepSeconds );
        m_world->MoveByHand( m_steered,
            [&]( Body& body )
            {
                body.reached = body.GetActorPose();
                body.SetActorPose(
                    interpolate( body.reached, body.actor->getGlobalPose(), 1 / stepsLeft( body, left ) ) );
            } );
        MoveAwake();
    }
    for ( Body* body : m_steered )
    {
        body->Halt();
        body->push = 0;
        body->isSteered = std::exchange( body->hasNewTarget, false ) && stepsAhead > 0;
        if ( !body->isSteered )
        {
            body->SetActorPose( body->actor->getGlobalPose() );
            m_world->updateSingleAabb( body );
        }
        body->forceActivationState( ISLAND_SLEEPING );
    }
    std::erase_if( m_steered, []( const Body* body ) { return !body->isSteered; } );
}

void Simulation::MoveAwake()
{
    const std::span<Body* const> awake = m_world->GetAwake();
    const std::vector<std::uint8_t> isFast = Mark( m_world->runInParallel, awake.size(), cChunk,
        [&]( std::size_t i )
        {
            m_world->Move( *awake[i] );
            KeepInRange( *awake[i] );
            return awake[i]->IsFast();
        } );
    // These look at where the others were.
    std::vector<Body*> fast, pressed;
    for ( std::size_t i = 0; i < awake.size(); ++i )
    {
        if ( isFast[i] )
            fast.push_back( awake[i] );
        if ( awake[i]->isPressed = m_world->IsPressed( *awake[i] ); awake[i]->isPressed )
            pressed.push_back( awake[i] );
    }
    const std::vector<Body*> pushed = FindPushed( *m_world, m_steered );
    ForEach( m_world->runInParallel, fast.size(), cFastChunk,
        [&]( std::size_t i ) { StopAtObstacles( *fast[i] ); } );
    ForEach(
        m_world->runInParallel, pushed.size(), cFastChunk, [&]( std::size_t i ) { GiveWay( *pushed[i] ); } );
    ForEach( m_world->runInParallel, pressed.size(), cFastChunk,
        [&]( std::size_t i ) { KeepInside( *pressed[i] ); } );
    for ( Body* body : pushed )
        body->pushers.clear();

    const std::vector<std::uint8_t> hasLeft = Mark( m_world->runInParallel, awake.size(), cChunk,
        [&]( std::size_t i ) { return !awake[i]->actor->glide( awake[i]->reached ); } );
    for ( std::size_t i = 0; i < awake.size(); ++i )
        if ( hasLeft[i] )
            awake[i]->actor->place( awake[i]->reached );
}

void Simulation::KeepInRange( Body& body )
{
    body.reached = body.GetActorPose();
    if ( body.reached.isValid() && body.reached.p.abs().maxElement() <= PxMaxExtent )
        return;
    // It would spoil the search trees for everybody.
    body.reached = body.actor->getGlobalPose();
    body.SetActorPose( body.reached );
    body.Halt();
}

void Simulation::StopAtObstacles( Body& body ) const
{
    Obstacles obstacles( body, false );
    PxTransform pose = body.reached;
    for ( const BodyShape& solid : body.GetSolids() )
    {
        LiftCorners( body, solid, pose );
        const PxVec3 from = body.actor->getGlobalPose().transform( solid.pose.p );
        const PxVec3 way = pose.transform( solid.pose.p ) - from;
        const float length = way.magnitude();
        if ( !( length > solid.GetSlowWay() ) )
            continue;
        const PxGeometryHolder sphere = PxSphereGeometry{ solid.innerRadius * cSweptRadius };
        const auto sweep = [&]( const PxVec3& start, const PxVec3& course )
        {
            for ( ;; )
            {
                PxHitBuffer hits;
                m_tree.Sweep( { sphere, { start } }, course.getNormalized(), course.magnitude(), hits,
                    PxHitFlag::eMTD | PxHitFlag::eENTERING, { {}, &obstacles } );
                if ( !hits.hasBlock || !obstacles.Passes( hits.block ) )
                    return hits.hasBlock ? std::optional( hits.block ) : std::nullopt;
            }
        };
        // Where it goes, and where it would if it also kept off what it grazes.
        PxVec3 start = from, goal = way, course = way, passed;
        for ( int count = 0; !course.isZero(); ++count )
        {
            const auto hit = sweep( start, course );
            if ( !hit )
                break;
            const PxVec3& normal = hit->normal;
            const float distance = hit->distance, depth = -course.dot( normal );
            // What only grazes is left to the contacts, and what it touches already it may pass along, or it would
            // stay there for ever. Something else may come behind either, or more of a bend.
            const bool grazes = !( depth > solid.innerRadius * ( 1 - cSweptRadius ) ),
                       bends = count > 0 && depth < course.magnitude() * cGentleBend;
            if ( count == cMostPassed || !( grazes || bends || distance <= 0 ) )
            {
                goal = goal * ( std::max( distance, 0.f ) / course.magnitude() );
                // If it sank in there, it would be caught by each edge between the triangles that come next.
                if ( count > 0 && distance > 0 )
                    goal += normal * ( solid.innerRadius * ( 1 - cSweptRadius - cSunkShare ) );
                break;
            }
            start -= normal * std::min( distance, 0.f ); // for the same reason
            course += normal * depth;
            if ( course.dot( passed ) < 0 ) // only the groove between both is left
            {
                const PxVec3 groove = normal.cross( passed ).getNormalized();
                course = groove * course.dot( groove );
            }
            passed = normal;
            if ( !grazes )
                goal = course;
        }
        pose.p += goal - way;
    }
    if ( pose != body.reached )
        body.SetActorPose( body.reached = pose );
}

void Simulation::GiveWay( Body& body ) const
{
    const PxTransform& start = body.actor->getGlobalPose();
    PxTransform pose = body.reached;
    PxVec3 normal;
    for ( const BodyShape& solid : body.GetSolids() )
        // It goes on along what it meets first, or it would stick there. The next one stops it.
        for ( const bool slides : { true, false } )
        {
            const PxVec3 back = FindWayBack( m_tree, body, solid, pose, slides, normal );
            if ( back.isZero() )
                break;
            pose.p += back;
        }
    if ( pose == body.reached )
        return;
    for ( const BodyShape& solid : body.GetSolids() )
        LiftCorners( body, solid, pose );
    body.SetActorPose( body.reached = pose );
    KeepInside( body );
    // What is held back would gather speed, but for that which it has yet to bounce off with.
    const PxVec3 went = ( body.reached.p - start.p ) / m_world->getSolverInfo().m_timeStep,
                 speed = FromBullet( body.getLinearVelocity() ),
                 left = went + normal * normal.dot( speed - went );
    if ( left.magnitudeSquared() < speed.magnitudeSquared() )
        body.setLinearVelocity( ToBullet( left ) );
}

void Simulation::KeepInside( Body& body ) const
{
    Obstacles walls( body, true );
    PxTransform pose = body.reached;
    for ( const BodyShape& solid : body.GetSolids() )
    {
        const PxVec3 from = body.actor->getGlobalPose().transform( solid.pose.p );
        const PxVec3 way = pose.transform( solid.pose.p ) - from;
        const float length = way.magnitude();
        PxHitBuffer hits;
        if ( length > 0 )
            m_tree.Raycast( { from, way / length, length }, hits, 0, { {}, &walls } );
        if ( hits.hasBlock && hits.block.distance > 0 ) // it did not begin inside
            pose.p += hits.block.normal * cKeptInside - way * ( 1 - hits.block.distance / length );
    }
    if ( pose != body.reached )
        body.SetActorPose( body.reached = pose );
}

void Simulation::LiftCorners( const Body& body, const BodyShape& solid, PxTransform& pose ) const
{
    const PxTransform from = body.actor->getGlobalPose() * solid.pose;
    const float slowWay = solid.GetSlowWay();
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
