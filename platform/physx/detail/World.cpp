#include "World.h"

#include "Parallel.h"
#include "Surface.h"

#include <mutex>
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

/// Of bodies, and of pairs of them.
constexpr std::size_t cBodyChunk = 128, cPairChunk = 64;

/// What `Prepare` notes about a body.
enum : std::uint8_t
{
    cIsAwake = 1,
    cIsRestless = 2, ///< and keeps those awake that it touches
    cHasLeft = 4,    ///< its leaf
    cIsHeld = 8,     ///< by what has no mass to move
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

bool Intersects( const btBroadphaseProxy& a, const btBroadphaseProxy& b )
{
    const auto getVolume = []( const btBroadphaseProxy& proxy ) -> const btDbvtVolume&
    { return static_cast<const btDbvtProxy&>( proxy ).leaf->volume; };
    return Intersect( getVolume( a ), getVolume( b ) );
}

} // namespace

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

World::World( const PxParallelRunner& runner )
    : WorldParts{ runner }
    , btDiscreteDynamicsWorld( &dispatcher, &broadphase, nullptr, &configuration )
{
    static std::once_flag once;
    std::call_once( once, CombineMaterialsByMean );
    pairs.setOverlapFilterCallback( &filter );
    getDispatchInfo().m_useContinuous = false; // a body's box follows from its pose alone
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

            const btDbvtVolume box = GetBox( body );
            auto& proxy = static_cast<btDbvtProxy&>( *body.getBroadphaseHandle() );
            const bool isInLeaf = proxy.leaf->volume.Contain( box );
            if ( isInLeaf )
            {
                proxy.m_aabbMin = box.Mins();
                proxy.m_aabbMax = box.Maxs();
            }
            return cIsAwake | ( body.getActivationState() == WANTS_DEACTIVATION ? 0 : cIsRestless ) |
                   ( isInLeaf ? 0 : cHasLeft );
        } );
    for ( std::size_t i = 0; i < count; ++i )
        if ( m_marks[i] & cHasLeft )
            FindPairs( GetBody( i + 1 ) );
    broadphase.m_sets[0].optimizeIncremental( 1 );
}

void World::FindPairs( Body& body )
{
    struct Finder final : btDbvt::ICollide
    {
        void Process( const btDbvtNode* a, const btDbvtNode* b ) override
        {
            if ( a != b )
                pairs->addOverlappingPair(
                    static_cast<btBroadphaseProxy*>( a->data ), static_cast<btBroadphaseProxy*>( b->data ) );
        }

        btOverlappingPairCache* pairs = nullptr;
    } finder;

    finder.pairs = &pairs;
    btDbvtVolume box = GetBox( body );
    auto& proxy = static_cast<btDbvtProxy&>( *body.getBroadphaseHandle() );
    proxy.m_aabbMin = box.Mins();
    proxy.m_aabbMax = box.Maxs();
    btDbvt& tree = broadphase.m_sets[btDbvtBroadphase::DYNAMIC_SET];
    tree.update( proxy.leaf, box, body.getLinearVelocity() * ( cStepsAhead * getSolverInfo().m_timeStep ),
        gDbvtMargin );
    tree.collideTTpersistentStack( tree.m_root, proxy.leaf, finder );
}

void World::FindContacts( bool amongSleepers )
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
            std::vector<Touch> touches =
                std::move( m_found[part] ); // lists side by side would share their lines
            touches.clear();
            btManifoldArray manifolds;
            const std::size_t end = std::min( ( part + 1 ) * cPairChunk, count );
            for ( std::size_t i = part * cPairChunk; i < end; ++i )
                if ( btBroadphasePair& pair = first[i]; !AreNear( *pair.m_pProxy0, *pair.m_pProxy1 ) )
                {
                    Forget( pair );
                    hasParted[i] = !Intersects( *pair.m_pProxy0, *pair.m_pProxy1 );
                }
                else if ( amongSleepers || Body::Of( *pair.m_pProxy0 ).isActive() ||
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
    const bool isDriven = isDriver( a ) || isDriver( b );
    manifolds.resize( 0 );
    pair.m_algorithm->getAllContactManifolds( manifolds );
    for ( int i = 0; i < manifolds.size(); ++i )
        if ( Touch touch( *manifolds[i], std::uint32_t( i ) ); touch.contactCount > 0 || isDriven )
        {
            touch.isDriven = isDriven;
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
