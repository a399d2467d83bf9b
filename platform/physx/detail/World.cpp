#include "World.h"

#include "Corners.h"
#include "Parallel.h"
#include "Surface.h"

#include <utility>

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

/// So many bodies, pairs of them, or searches for pairs are worth the way to another thread. Of a thousand pairs in a
/// row, a few may have all the contacts.
constexpr std::size_t cBodyChunk = 128, cPairChunk = 8, cSearchChunk = 8;

/// Contacts last over smaller gaps at least. Bullet goes by the size of the body, but small ones also fall by some
/// millimetres in a step. It also takes contacts no farther apart for one: the range of the smallest is stretched only so
/// far, and that of balls not at all, which have one contact with each triangle and would fall through the next.
constexpr btScalar cLeastRange = 5e-3f, cMostStretch = 4;

/// What `Prepare` notes about a body.
enum : std::uint8_t
{
    cIsAwake = 1,
    cIsRestless = 2, ///< and keeps those awake that it touches
    cHasLeft = 4,    ///< its leaf
    cIsHeld = 8,     ///< by what has no mass to move
    cIsPressed = 16, ///< by what is moved by hand
};

/// So many steps a leaf has room for.
constexpr float cStepsAhead = 6;

/// With room for the contacts of things that are about to touch.
btDbvtVolume GetBox( const Body& body )
{
    btVector3 low, high;
    body.getCollisionShape()->getAabb( body.getWorldTransform(), low, high );
    const btVector3 room( gContactBreakingThreshold, gContactBreakingThreshold, gContactBreakingThreshold );
    return btDbvtVolume::FromMM( low - room, high + room );
}

btDbvtProxy& GetProxy( Body& body )
{
    return static_cast<btDbvtProxy&>( *body.getBroadphaseHandle() );
}

/// A leaf also holds what the body may have gone over in a step.
void AddPush( btDbvtVolume& box, const Body& body )
{
    if ( body.push > 0 )
        box.Expand( { body.push, body.push, body.push } );
}

/// Answers whether it still fits the body's leaf.
bool UpdateBox( Body& body )
{
    btDbvtVolume box = GetBox( body );
    btDbvtProxy& proxy = GetProxy( body );
    proxy.m_aabbMin = box.Mins();
    proxy.m_aabbMax = box.Maxs();
    AddPush( box, body );
    return proxy.leaf->volume.Contain( box );
}

bool Intersects( const btBroadphaseProxy& a, const btBroadphaseProxy& b )
{
    const auto getVolume = []( const btBroadphaseProxy& proxy ) -> const btDbvtVolume&
    { return static_cast<const btDbvtProxy&>( proxy ).leaf->volume; };
    return Intersect( getVolume( a ), getVolume( b ) );
}

/// Room for an algorithm, which a thread keeps while it looks for contacts. Most algorithms are made for one of the
/// triangles that a body is near, and given back before the next one is made.
struct Spare
{
    Spare() { current = this; }

    Spare( const Spare& ) = delete;

    ~Spare()
    {
        current = nullptr;
        btAlignedFree( room );
    }

    static constexpr int cSize = 256;
    static thread_local Spare* current;

    void* room = nullptr;
};

thread_local Spare* Spare::current = nullptr;

} // namespace

btPersistentManifold* Dispatcher::getNewManifold( const btCollisionObject* a, const btCollisionObject* b )
{
    const auto getRange = []( const btCollisionObject& object )
    {
        const btCollisionShape& shape = *object.getCollisionShape();
        const btScalar range = shape.getContactBreakingThreshold( gContactBreakingThreshold );
        const bool isBall = shape.getShapeType() == SPHERE_SHAPE_PROXYTYPE;
        return isBall ? range : std::max( range, std::min( range * cMostStretch, cLeastRange ) );
    };
    return new btPersistentManifold( a, b, 0, std::min( getRange( *a ), getRange( *b ) ),
        std::min( a->getContactProcessingThreshold(), b->getContactProcessingThreshold() ) );
}

void Dispatcher::releaseManifold( btPersistentManifold* manifold )
{
    delete manifold;
}

void* Dispatcher::allocateCollisionAlgorithm( int size )
{
    if ( Spare::current && Spare::current->room && size <= Spare::cSize )
        return std::exchange( Spare::current->room, nullptr );
    return btAlignedAlloc( std::size_t( std::max( size, Spare::cSize ) ), 16 );
}

void Dispatcher::freeCollisionAlgorithm( void* algorithm )
{
    btAlignedFree( Spare::current ? std::exchange( Spare::current->room, algorithm ) : algorithm );
}

World::World( const PxParallelRunner& runner )
    : WorldParts{ runner }
    , btDiscreteDynamicsWorld( &dispatcher, &broadphase, nullptr, &configuration )
{
    static std::once_flag once;
    std::call_once( once, CombineMaterialsByMean );
    pairs.setOverlapFilterCallback( &filter );
    getDispatchInfo().m_useContinuous = false; // a body's box follows from its pose alone
    CornerAlgorithm::Register( dispatcher );
    // The one for two compounds does not tell all of its manifolds.
    constexpr int cCompound = COMPOUND_SHAPE_PROXYTYPE;
    dispatcher.registerCollisionCreateFunc( cCompound, cCompound,
        configuration.getCollisionAlgorithmCreateFunc( cCompound, BOX_SHAPE_PROXYTYPE ) );
}

void World::Solve( float seconds )
{
    getDispatchInfo().m_timeStep = getSolverInfo().m_timeStep = seconds;
    Prepare();
    FindContacts();
    JoinIslands();
    const std::span<const Islands::Range> islands = m_islands.Sort( m_found, m_touches );
    solver.Run( m_touches, islands, m_motions, getSolverInfo() );
}

void World::Prepare()
{
    const auto count = std::size_t( m_nonStaticRigidBodies.size() );
    const float seconds = getSolverInfo().m_timeStep;
    m_motions.resize( count + 1 );
    m_marks = Mark( runInParallel, count, cBodyChunk,
        [&]( std::size_t i )
        {
            Body& body = GetBody( i + 1 );
            if ( body.GetMotion() != i + 1 )
                body.setIslandTag( int( i + 1 ) );
            if ( !body.isActive() )
                return 0;
            body.Damp( seconds );
            m_motions[i + 1] = Motion( body, m_gravity, seconds );

            const bool isInLeaf = UpdateBox( body );
            return cIsAwake | ( body.getActivationState() == WANTS_DEACTIVATION ? 0 : cIsRestless ) |
                   ( isInLeaf ? 0 : cHasLeft );
        } );
    std::vector<Body*> leaving;
    for ( std::size_t i = 0; i < count; ++i )
        if ( m_marks[i] & cHasLeft )
            leaving.push_back( &GetBody( i + 1 ) );
    FindPairs( leaving );
}

void World::MoveByHand( std::span<Body* const> bodies, PxVisitor<Body&> move )
{
    const std::vector<std::uint8_t> hasLeft = Mark( runInParallel, bodies.size(), cBodyChunk,
        [&]( std::size_t i )
        {
            move( *bodies[i] );
            return !UpdateBox( *bodies[i] );
        } );
    std::vector<Body*> leaving;
    for ( std::size_t i = 0; i < bodies.size(); ++i )
        if ( hasLeft[i] )
            leaving.push_back( bodies[i] );
    FindPairs( leaving );
}

void World::FindPairs( std::span<Body* const> bodies )
{
    struct Finder final : btDbvt::ICollide
    {
        void Process( const btDbvtNode* leaf ) override
        {
            auto* const other = static_cast<btBroadphaseProxy*>( leaf->data );
            if ( other != proxy && Body::Of( *other ).Meets( Body::Of( *proxy ) ) )
                found.push_back( other );
        }

        btBroadphaseProxy* proxy = nullptr;
        std::vector<btBroadphaseProxy*> found;
    };

    btDbvt& tree = broadphase.m_sets[btDbvtBroadphase::DYNAMIC_SET];
    for ( Body* body : bodies )
    {
        btDbvtVolume box = GetBox( *body );
        AddPush( box, *body );
        tree.update( GetProxy( *body ).leaf, box,
            body->getLinearVelocity() * ( cStepsAhead * getSolverInfo().m_timeStep ), gDbvtMargin );
    }
    tree.optimizeIncremental( 1 );

    std::vector<Finder> finders( bodies.size() );
    ForEach( runInParallel, bodies.size(), cSearchChunk,
        [&]( std::size_t i )
        {
            finders[i].proxy = &GetProxy( *bodies[i] );
            tree.collideTV( tree.m_root, GetProxy( *bodies[i] ).leaf->volume, finders[i] );
        } );
    for ( const Finder& finder : finders )
        for ( btBroadphaseProxy* other : finder.found )
            pairs.addOverlappingPair( finder.proxy, other );
}

void World::FindContacts( bool amongAll )
{
    btBroadphasePair* const first = pairs.getOverlappingPairArrayPtr();
    const auto count = std::size_t( pairs.getNumOverlappingPairs() );
    const std::size_t partCount = ( count + cPairChunk - 1 ) / cPairChunk;
    m_found.resize( partCount + 1 ); // the last one is for sleepers
    m_found.back().clear();
    std::vector<std::uint8_t> hasParted( count );
    runInParallel( partCount,
        [&]( std::size_t part )
        {
            Spare spare;
            std::vector<Touch> touches =
                std::move( m_found[part] ); // lists side by side would share their lines
            touches.clear();
            btManifoldArray manifolds;
            const std::size_t end = std::min( ( part + 1 ) * cPairChunk, count );
            for ( std::size_t i = part * cPairChunk; i < end; ++i )
                if ( btBroadphasePair& pair = first[i];
                     !amongAll && !AreNear( *pair.m_pProxy0, *pair.m_pProxy1 ) )
                {
                    Forget( pair );
                    hasParted[i] = !Intersects( *pair.m_pProxy0, *pair.m_pProxy1 );
                }
                else if ( amongAll || Body::Of( *pair.m_pProxy0 ).isActive() ||
                          Body::Of( *pair.m_pProxy1 ).isActive() )
                {
                    FindContacts( pair );
                    Note( pair, manifolds, touches );
                }
            m_found[part] = std::move( touches );
        } );
    for ( std::size_t i = count; i-- > 0; )
        if ( hasParted[i] )
        {
            const btBroadphasePair pair = first[i];
            pairs.removeOverlappingPair( pair.m_pProxy0, pair.m_pProxy1, &dispatcher );
        }
}

void World::FindContacts( btBroadphasePair& pair )
{
    const Body *a = &Body::Of( *pair.m_pProxy0 ), *b = &Body::Of( *pair.m_pProxy1 );
    if ( b->name < a->name )
        std::swap( a, b );
    const btCollisionObjectWrapper first(
        nullptr, a->getCollisionShape(), a, a->getWorldTransform(), -1, -1 ),
        second( nullptr, b->getCollisionShape(), b, b->getWorldTransform(), -1, -1 );
    if ( !pair.m_algorithm )
        pair.m_algorithm = dispatcher.findAlgorithm( &first, &second, nullptr, BT_CONTACT_POINT_ALGORITHMS );
    if ( !pair.m_algorithm )
        return;
    SurfaceContacts contacts( &first, &second );
    pair.m_algorithm->processCollision( &first, &second, getDispatchInfo(), &contacts );
}

void World::Forget( btBroadphasePair& pair )
{
    // Its manifolds go with it. Even an empty one would let a kinematic body wake the other.
    if ( btCollisionAlgorithm* algorithm = std::exchange( pair.m_algorithm, nullptr ) )
    {
        algorithm->~btCollisionAlgorithm();
        dispatcher.freeCollisionAlgorithm( algorithm );
    }
}

void World::Note( const btBroadphasePair& pair, btManifoldArray& manifolds, std::vector<Touch>& touches )
{
    if ( !pair.m_algorithm )
        return;
    const auto isDriver = []( const Body& body ) { return body.isKinematicObject() && body.isActive(); };
    const auto sleeps = []( const Body& body )
    { return !body.isStaticOrKinematicObject() && !body.isActive(); };
    const Body &a = Body::Of( *pair.m_pProxy0 ), &b = Body::Of( *pair.m_pProxy1 );
    const bool isDriven = isDriver( a ) || isDriver( b ),
               isKinematic = a.isKinematicObject() || b.isKinematicObject();
    manifolds.resize( 0 );
    pair.m_algorithm->getAllContactManifolds( manifolds );
    for ( int i = 0; i < manifolds.size(); ++i )
        if ( Touch touch( *manifolds[i], std::uint32_t( i ) ); touch.contactCount > 0 || isDriven )
        {
            touch.isDriven = isDriven;
            touch.isCarried = a.IsCarriedBy( b ) || b.IsCarriedBy( a );
            touch.isKinematic = isKinematic;
            touches.push_back( touch );
            if ( sleeps( a ) || sleeps( b ) )
                m_meetsSleepers = true;
        }
}

void World::JoinIslands()
{
    const bool hasSleepers = m_meetsSleepers.exchange( false );
    if ( hasSleepers ) // whose contacts with each other matter only now
    {
        btManifoldArray manifolds;
        std::vector<Touch>& touches = m_found.back();
        for ( int i = 0; i < pairs.getNumOverlappingPairs(); ++i )
            if ( const btBroadphasePair& pair = pairs.getOverlappingPairArray()[i];
                 !Body::Of( *pair.m_pProxy0 ).isActive() && !Body::Of( *pair.m_pProxy1 ).isActive() )
                Note( pair, manifolds, touches );
        m_meetsSleepers = false;
    }

    m_islands.Begin( m_motions.size() );
    for ( const std::vector<Touch>& touches : m_found )
        for ( const Touch& touch : touches )
            if ( const std::uint32_t body = std::max( touch.a, touch.b ); touch.a != 0 && touch.b != 0 )
                m_islands.Join( touch.a, touch.b );
            else
            {
                if ( touch.contactCount > 0 )
                    m_marks[body - 1] |= cIsHeld;
                if ( touch.isKinematic )
                    m_marks[body - 1] |= cIsPressed;
                if ( touch.isDriven )
                {
                    GetBody( body ).activate();
                    m_marks[body - 1] |= cIsRestless;
                }
            }
    for ( std::uint32_t motion = 1; motion < m_motions.size(); ++motion )
    {
        if ( m_marks[motion - 1] & cIsRestless )
            m_islands.Wake( motion );
        if ( m_marks[motion - 1] & cIsHeld )
            m_islands.Hold( motion );
        if ( m_marks[motion - 1] & cIsPressed )
            m_islands.Press( motion );
    }
    // What has just begun to fall is as slow as what may sleep.
    if ( !m_gravity.isZero() )
        for ( std::uint32_t motion = 1; motion < m_motions.size(); ++motion )
            if ( m_marks[motion - 1] & cIsAwake && !m_islands.IsHeld( motion ) )
                m_islands.Wake( motion );

    m_awake.clear();
    for ( std::uint32_t motion = 1; motion < m_motions.size(); ++motion )
    {
        const bool wasAwake = m_marks[motion - 1] & cIsAwake;
        if ( !wasAwake && !hasSleepers )
            continue;
        const bool isAwake = m_islands.IsAwake( motion );
        Body& body = GetBody( motion );
        if ( isAwake )
            m_awake.push_back( &body );
        if ( isAwake && !wasAwake )
        {
            body.activate(); // or it would stay in the air if what it lies on were pulled away
            m_motions[motion] = Motion( body, m_gravity, getSolverInfo().m_timeStep );
        }
        else if ( wasAwake && !isAwake )
        {
            body.setActivationState( ISLAND_SLEEPING );
            body.Halt();
        }
    }
}

void World::Move( Body& body ) const
{
    m_motions[body.GetMotion()].Store( body, getSolverInfo() );
    btTransform pose;
    body.predictIntegratedTransform( getSolverInfo().m_timeStep, pose );
    body.setCenterOfMassTransform( pose );
    body.CountRest( getSolverInfo().m_timeStep );
}

} // namespace physx::detail
