#include "Cooking.h"
#include "Simulation.h"
#include "World.h"

#include <algorithm>
#include <tuple>

#include <BulletCollision/CollisionDispatch/btCompoundCollisionAlgorithm.h>

namespace physx::detail
{

namespace
{

struct Header
{
    std::array<char, 4> magic{ 'S', 'N', 'A', 'P' };
    std::uint32_t version = 1;
    std::uint32_t checksum = 0;
    std::uint32_t bodyCount = 0;
    std::uint32_t contactCount = 0;
};

/// To the last digit, as a tumbling body makes much of it.
struct BodyRecord
{
    std::uint64_t name;
    PxTransform pose, previousPose; ///< of the actor
    PxVec3 basis[3], origin;        ///< of the body, which lags behind if it is steered
    float restSeconds;
    std::uint16_t activation;
    std::uint8_t isSteered, hasNewTarget;
};

/// The names of two bodies, and between which of their shapes it is.
using ManifoldName = std::array<std::uint64_t, 3>;

using Point = btManifoldPoint;
constexpr btVector3 Point::*cVectors[] = { &Point::m_localPointA, &Point::m_localPointB,
    &Point::m_positionWorldOnA, &Point::m_positionWorldOnB, &Point::m_normalWorldOnB };
constexpr btScalar Point::*cScalars[] = { &Point::m_distance1, &Point::m_combinedFriction,
    &Point::m_combinedRestitution, &Point::m_appliedImpulse, &Point::m_appliedImpulseLateral1,
    &Point::m_appliedImpulseLateral2 };

struct ContactRecord
{
    ManifoldName manifold;
    PxVec3 vectors[std::size( cVectors )];
    float scalars[std::size( cScalars )];
    std::int32_t age;
};

static_assert(
    sizeof( BodyRecord ) == 120 && sizeof( ContactRecord ) == 112, "no bytes of padding are stored" );

ContactRecord ToRecord( const ManifoldName& manifold, const Point& point )
{
    ContactRecord record{ manifold, {}, {}, point.m_lifeTime };
    std::ranges::transform(
        cVectors, record.vectors, [&]( auto field ) { return FromBullet( point.*field ); } );
    std::ranges::transform( cScalars, record.scalars, [&]( auto field ) { return point.*field; } );
    return record;
}

Point ToPoint( const ContactRecord& record )
{
    const btVector3 zero( 0, 0, 0 );
    Point point( zero, zero, zero, 0 );
    for ( std::size_t i = 0; i < std::size( cVectors ); ++i )
        point.*cVectors[i] = ToBullet( record.vectors[i] );
    for ( std::size_t i = 0; i < std::size( cScalars ); ++i )
        point.*cScalars[i] = record.scalars[i];
    point.m_lifeTime = record.age;
    return point;
}

/// Those that can move and have a name.
void VisitBodies( World& world, const auto& visit )
{
    for ( int i = 0; i < world.getNumCollisionObjects(); ++i )
        if ( Body& body = static_cast<Body&>( *world.getCollisionObjectArray()[i] );
             body.name != 0 && body.actor->getKind() != PxActorKind::eSTATIC )
            visit( body );
}

/// Calls a function with each manifold between two shapes, and with a number that says between which of their parts it
/// is: which of these are near each other, and so have one, may be different after a load.
void VisitParts( btCollisionAlgorithm& algorithm, const btCollisionShape& a, const btCollisionShape& b,
    std::uint64_t number, const auto& visit )
{
    if ( !a.isCompound() && !b.isCompound() )
    {
        btManifoldArray manifolds;
        algorithm.getAllContactManifolds( manifolds );
        for ( int i = 0; i < manifolds.size(); ++i )
            visit( number, *manifolds[i] );
        return;
    }
    constexpr int cPartBits = 20;
    const auto& [compound, other] = a.isCompound() ? std::tie( a, b ) : std::tie( b, a );
    const auto& parts = static_cast<const btCompoundShape&>( compound );
    for ( int i = 0; i < parts.getNumChildShapes(); ++i )
        if ( btCollisionAlgorithm* part =
                 static_cast<btCompoundCollisionAlgorithm&>( algorithm ).getChildAlgorithm( i ) )
            VisitParts(
                *part, *parts.getChildShape( i ), other, number << cPartBits | std::uint64_t( i ), visit );
}

/// Those between bodies that have names.
void VisitManifolds( World& world, const auto& visit )
{
    for ( int i = 0; i < world.pairs.getNumOverlappingPairs(); ++i )
    {
        const btBroadphasePair& pair = world.pairs.getOverlappingPairArray()[i];
        const Body *a = &Body::Of( *pair.m_pProxy0 ), *b = &Body::Of( *pair.m_pProxy1 );
        if ( b->name < a->name )
            std::swap( a, b );
        if ( pair.m_algorithm && a->name != 0 )
            VisitParts( *pair.m_algorithm, *a->getCollisionShape(), *b->getCollisionShape(), 0,
                [&]( std::uint64_t part, btPersistentManifold& manifold ) {
                    visit( ManifoldName{ a->name, b->name, part }, manifold );
                } );
    }
}

void RestoreContacts( World& world, std::span<const ContactRecord> contacts )
{
    // Some of the pairs had moved apart since their contacts were found, and may meet again before the next search.
    std::vector<Body*> bodies;
    for ( int i = 0; i < world.getNumCollisionObjects(); ++i )
        bodies.push_back( static_cast<Body*>( world.getCollisionObjectArray()[i] ) );
    std::ranges::sort( bodies, {}, &Body::name );
    const auto find = [&]( std::uint64_t name )
    {
        const auto found = std::ranges::lower_bound( bodies, name, {}, &Body::name );
        return found != bodies.end() && ( *found )->name == name ? *found : nullptr;
    };
    for ( const ContactRecord& record : contacts )
        if ( Body* a = find( record.manifold[0] ), *b = find( record.manifold[1] ); a && b && a->Meets( *b ) )
            world.pairs.addOverlappingPair( a->getBroadphaseHandle(), b->getBroadphaseHandle() );

    // Only the search for contacts makes manifolds.
    world.FindContacts( true );
    VisitManifolds( world,
        [&]( const ManifoldName& name, btPersistentManifold& manifold )
        {
            manifold.clearManifold();
            for ( const auto& record :
                std::ranges::equal_range( contacts, name, {}, &ContactRecord::manifold ) )
                manifold.addManifoldPoint( ToPoint( record ) );
        } );
}

bool DiffersOnlyByRounding( const PxTransform& a, const PxTransform& b )
{
    constexpr float cShare = 1e-5f;
    return ( a.p - b.p ).magnitude() <= cShare * ( 1 + a.p.magnitude() ) &&
           std::abs( ( a.getInverse() * b ).q.w ) >= 1 - cShare;
}

} // namespace

std::vector<char> Simulation::TakeSnapshot()
{
    Bury(); // which wakes what has lost its support
    std::vector<BodyRecord> bodies;
    VisitBodies( *m_world,
        [&]( const Body& body )
        {
            const btMatrix3x3& basis = body.getWorldTransform().getBasis();
            bodies.push_back( { body.name, body.actor->m_pose, body.actor->m_previousPose,
                { FromBullet( basis[0] ), FromBullet( basis[1] ), FromBullet( basis[2] ) },
                FromBullet( body.getCenterOfMassPosition() ), body.getDeactivationTime(),
                std::uint16_t( body.getActivationState() ), body.isSteered, body.hasNewTarget } );
        } );
    std::vector<ContactRecord> contacts;
    VisitManifolds( *m_world,
        [&]( const ManifoldName& name, const btPersistentManifold& manifold )
        {
            for ( int i = 0; i < manifold.getNumContacts(); ++i )
                contacts.push_back( ToRecord( name, manifold.getContactPoint( i ) ) );
        } );
    std::ranges::sort( bodies, {}, &BodyRecord::name );
    std::ranges::stable_sort( contacts, {}, &ContactRecord::manifold );
    return Cook( Header{ .bodyCount = std::uint32_t( bodies.size() ),
                     .contactCount = std::uint32_t( contacts.size() ) },
        std::span( bodies ), std::span( contacts ) );
}

bool Simulation::Restore( std::span<const char> snapshot )
{
    const auto header = TakeHeader<Header>( snapshot );
    if ( !header )
        return false;
    const auto bodies = TakeArray<BodyRecord>( snapshot, header->bodyCount );
    const auto contacts = TakeArray<ContactRecord>( snapshot, header->contactCount );
    if ( bodies.size() != header->bodyCount || contacts.size() != header->contactCount )
        return false;

    Bury();
    std::vector<Body*> displaced;
    VisitBodies( *m_world,
        [&]( Body& body )
        {
            const auto record = std::ranges::lower_bound( bodies, body.name, {}, &BodyRecord::name );
            if ( record == bodies.end() || record->name != body.name )
                return;
            if ( DiffersOnlyByRounding( body.actor->m_pose, record->pose ) )
                body.actor->place( record->pose );
            else
                displaced.push_back( &body );
            body.actor->m_previousPose = record->previousPose;
            const auto& [x, y, z] = record->basis;
            body.setCenterOfMassTransform(
                btTransform( { ToBullet( x ), ToBullet( y ), ToBullet( z ) }, ToBullet( record->origin ) ) );
            m_world->updateSingleAabb( &body );
            body.setDeactivationTime( record->restSeconds );
            body.forceActivationState( record->activation );
            if ( record->isSteered )
                Steer( body );
            body.hasNewTarget = record->hasNewTarget;
        } );
    RestoreContacts( *m_world, contacts );
    for ( Body* body : displaced )
        if ( body->isKinematicObject() )
            Steer( *body );
        else
            Teleport( *body, body->actor->m_previousPose = body->actor->m_pose );
    return true;
}

} // namespace physx::detail
