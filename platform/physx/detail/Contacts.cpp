#include "Contacts.h"

#include <algorithm>

#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>
#include <BulletDynamics/ConstraintSolver/btContactSolverInfo.h>

namespace physx::detail
{

namespace
{

/// The touch in a lane. Lanes that are left over repeat the last one, and then count for nothing.
const Touch& GetTouch( std::span<const Touch> touches, int lane )
{
    return touches[std::min<std::size_t>( std::size_t( lane ), touches.size() - 1 )];
}

/// Each touch counts its contacts from another corner, and this way or that way round.
btManifoldPoint& GetPoint( const Touch& touch, std::uint32_t number )
{
    const std::uint32_t count = touch.contactCount, way = touch.order & 1 ? 1 : count - 1;
    return touch.manifold->getContactPoint(
        int( ( std::uint32_t( touch.order ) / 4 + number * way ) % count ) );
}

Lanes GatherNumbers( const auto& get )
{
    return Lanes{ float( get( 0 ) ), float( get( 1 ) ), float( get( 2 ) ), float( get( 3 ) ) };
}

/// A body that carries another one counts as at least this share of its mass.
constexpr float cLeastMass = 1 / 30.f;

/// By how much the other body stands above it.
constexpr float cStandsAbove = 0.7f;

/// Where four bodies are when the contacts are made.
struct Places
{
    explicit Places( const auto& getBody )
        : center( Gather( [&]( int lane ) -> const btVector3&
              { return getBody( lane ).getWorldTransform().getOrigin(); } ) )
        , velocity(
              Gather( [&]( int lane ) -> const btVector3& { return getBody( lane ).getLinearVelocity(); } ) )
        , rotation(
              Gather( [&]( int lane ) -> const btVector3& { return getBody( lane ).getAngularVelocity(); } ) )
        , ease( Gather( [&]( int lane ) -> const btVector3& { return getBody( lane ).GetEase(); } ) )
        , inverseMass( GatherNumbers( [&]( int lane ) { return getBody( lane ).getInvMass(); } ) )
    {
        for ( int row = 0; row < 3; ++row )
            basis[row] = Gather( [&]( int lane ) -> const btVector3&
                { return getBody( lane ).getWorldTransform().getBasis()[row]; } );
    }

    Vectors GetVelocityAt( const Vectors& offset ) const { return velocity + rotation.Cross( offset ); }

    /// Where it has no mass to move, and takes the other body along.
    void StandStill( const Lanes& isCarrier )
    {
        const Lanes left = 1 - ( inverseMass == Lanes() ? isCarrier : Lanes() );
        velocity = velocity * left;
        rotation = rotation * left;
    }

    /// As `Body::ToSpin` does with a change of the angular momentum.
    Vectors ToSpin( const Vectors& momentum ) const
    {
        return ( basis[0] * momentum.x + basis[1] * momentum.y + basis[2] * momentum.z ).Multiply( ease );
    }

    Vectors center, velocity, rotation, ease, basis[3];
    Lanes inverseMass;
};

Lanes GetShare( const Places& body, const Places& other, const Lanes& rise )
{
    const Lanes most = other.inverseMass / cLeastMass;
    const LaneMask isLight = most > Lanes() && body.inverseMass > most && rise > Spread( cStandsAbove );
    return isLight ? most / body.inverseMass : Spread( 1 );
}

Contacts MakeContacts( const Places& a, const Places& b, const Contacts::Shares& shares,
    std::span<const Touch> touches, std::uint32_t number, const btContactSolverInfo& info )
{
    const btManifoldPoint* const points[] = { &GetPoint( GetTouch( touches, 0 ), number ),
        &GetPoint( GetTouch( touches, 1 ), number ), &GetPoint( GetTouch( touches, 2 ), number ),
        &GetPoint( GetTouch( touches, 3 ), number ) };
    const auto gather = [&]( auto field )
    {
        return Gather( [&]( int lane ) -> const btVector3& { return points[lane]->*field; } );
    };
    const auto gatherNumbers = [&]( auto field )
    { return GatherNumbers( [&]( int lane ) { return points[lane]->*field; } ); };
    const Lanes isThere = GatherNumbers(
        [&]( int lane ) {
            return std::size_t( lane ) < touches.size() && number < touches[std::size_t( lane )].contactCount;
        } );

    const Vectors normal = gather( &btManifoldPoint::m_normalWorldOnB ),
                  offsetA = gather( &btManifoldPoint::m_positionWorldOnA ) - a.center,
                  offsetB = gather( &btManifoldPoint::m_positionWorldOnB ) - b.center;
    // These follow from the normal alone, so that the impulses of the last step still fit.
    const LaneMask isSteep = normal.z * normal.z > Spread( 0.5f );
    const Lanes other = isSteep ? normal.z : normal.x,
                scale = 1 / Sqrt( normal.y * normal.y + other * other );
    const Lanes zero{}, height = normal.y * scale, width = other * scale;
    const Vectors along{ isSteep ? zero : -height, isSteep ? -width : width, isSteep ? height : zero };
    const auto getMass = [&]( const Vectors& armA, const Vectors& armB, float turnShare )
    {
        return isThere / ( shares.a * ( a.inverseMass + armA.Dot( armA ) * turnShare ) +
                             shares.b * ( b.inverseMass + armB.Dot( armB ) * turnShare ) );
    };
    const auto makeRow = [&]( const Vectors& direction )
    {
        const Vectors armA = a.ToSpin( offsetA.Cross( direction ) ),
                      armB = b.ToSpin( direction.Cross( offsetB ) );
        return Contacts::Row{ direction, armA, armB, getMass( armA, armB, 1 ) };
    };
    Contacts made{ makeRow( normal ), makeRow( along ), makeRow( normal.Cross( along ) ) };

    const Vectors velocityA = a.GetVelocityAt( offsetA ), velocityB = b.GetVelocityAt( offsetB );
    const Lanes approach = normal.Dot( velocityB - velocityA ),
                distance = gatherNumbers( &btManifoldPoint::m_distance1 ),
                restitution = gatherNumbers( &btManifoldPoint::m_combinedRestitution );
    const Lanes limit = Spread( info.m_restitutionVelocityThreshold ),
                deep = Spread( info.m_splitImpulsePenetrationThreshold ),
                correction = distance / info.m_timeStep;
    made.normal.speed = approach < limit ? zero : approach * restitution;
    made.normal.speed -= distance > zero ? correction : distance > deep ? correction * info.m_erp2 : zero;
    made.pushMass = getMass( made.normal.armA, made.normal.armB, info.m_splitImpulseTurnErp );
    made.pushSpeed = distance > deep ? zero : -correction * info.m_erp2 * isThere;
    // What has no mass to move keeps its speed.
    const Vectors drift = velocityA * ( a.inverseMass == zero ? Spread( 1 ) : zero ) -
                          velocityB * ( b.inverseMass == zero ? Spread( 1 ) : zero );
    made.friction = gatherNumbers( &btManifoldPoint::m_combinedFriction );
    for ( const auto& [row, field] : { std::pair{ &made.normal, &btManifoldPoint::m_appliedImpulse },
              std::pair{ &made.along, &btManifoldPoint::m_appliedImpulseLateral1 },
              std::pair{ &made.across, &btManifoldPoint::m_appliedImpulseLateral2 } } )
    {
        row->speed -= row->direction.Dot( drift );
        row->impulse = gatherNumbers( field ) * isThere * info.m_warmstartingFactor;
    }
    return made;
}

} // namespace

Contacts::Shares Contacts::Make(
    std::span<const Touch> touches, std::span<Contacts> contacts, const btContactSolverInfo& info )
{
    const auto getPlaces = [&]( auto getBody )
    {
        return Places( [&]( int lane ) -> const Body&
            { return Body::Of( ( GetTouch( touches, lane ).manifold->*getBody )() ); } );
    };
    Places a = getPlaces( &btPersistentManifold::getBody0 ), b = getPlaces( &btPersistentManifold::getBody1 );
    if ( std::ranges::any_of( touches, &Touch::isCarried ) )
    {
        const Lanes isCarried =
            GatherNumbers( [&]( int lane ) { return GetTouch( touches, lane ).isCarried; } );
        a.StandStill( isCarried );
        b.StandStill( isCarried );
    }
    const Lanes rise = GatherNumbers(
        [&]( int lane ) { return GetPoint( GetTouch( touches, lane ), 0 ).m_normalWorldOnB.y(); } );
    const Shares shares{ GetShare( a, b, -rise ), GetShare( b, a, rise ) };
    for ( std::uint32_t number = 0; number < contacts.size(); ++number )
        contacts[number] = MakeContacts( a, b, shares, touches, number, info );
    return shares;
}

void Contacts::Store( std::span<const Touch> touches, std::span<const Contacts> contacts )
{
    for ( std::size_t lane = 0; lane < touches.size(); ++lane )
        for ( std::uint32_t number = 0; number < touches[lane].contactCount; ++number )
        {
            btManifoldPoint& point = GetPoint( touches[lane], number );
            const Contacts& solved = contacts[number];
            // A zero has one sign, whatever stood in the lanes beside it.
            point.m_appliedImpulse = solved.normal.impulse[lane] + 0.f;
            point.m_appliedImpulseLateral1 = solved.along.impulse[lane] + 0.f;
            point.m_appliedImpulseLateral2 = solved.across.impulse[lane] + 0.f;
        }
}

} // namespace physx::detail
