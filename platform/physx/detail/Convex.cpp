#include "Convex.h"

#include "Separation.h"

namespace physx::detail
{

namespace
{

/// Pieces touch where the gap or the depth is less.
constexpr double cTouch = 1e-5;

/// A move runs along a surface where the sine of its angle to it is less.
constexpr double cAlong = 1e-4;

constexpr int cMostAdvances = 32;

PxQueryHit ToHit( const Separation& separation, double distance )
{
    return { .position = PxVec3( separation.point ),
        .normal = PxVec3( separation.normal ),
        .distance = float( distance ) };
}

} // namespace

Vec Convex::Support( const Vec& direction ) const
{
    const Vec local{ axes[0].dot( direction ), axes[1].dot( direction ), axes[2].dot( direction ) };
    Vec best{ local.x < 0 ? -1. : 1., local.y < 0 ? -1. : 1., local.z < 0 ? -1. : 1. };
    double farthest = -std::numeric_limits<double>::infinity();
    for ( const PxVec3& point : points )
        if ( const double reach = local.dot( Vec( point ) ); reach > farthest )
        {
            farthest = reach;
            best = Vec( point );
        }
    return origin + axes[0] * best.x + axes[1] * best.y + axes[2] * best.z;
}

PxBounds3 Convex::GetBounds() const
{
    PxBounds3 bounds;
    if ( points.empty() )
        bounds = PxBounds3::centerExtents(
            PxVec3( origin ), PxVec3( axes[0].abs() + axes[1].abs() + axes[2].abs() ) );
    for ( const PxVec3& point : points )
        bounds.include( PxVec3( origin + axes[0] * point.x + axes[1] * point.y + axes[2] * point.z ) );
    return bounds.fattened( float( radius + 10 * cTouch ) );
}

bool Overlap( const Convex& a, const Convex& b )
{
    const auto apart = FindDistance( a, b );
    return !apart || apart->gap <= 0;
}

std::optional<PxQueryHit> Sweep(
    Convex mover, const Vec& direction, double distance, const Convex& obstacle, bool entering )
{
    const bool isTriangle = obstacle.kind == Convex::Kind::Triangle;
    if ( isTriangle && direction.dot( obstacle.front ) > cAlong )
        return {};

    const auto apart = FindDistance( mover, obstacle );
    Separation now = apart ? *apart : FindDepth( mover, obstacle );
    if ( now.gap < -cTouch )
    {
        const bool isBehind =
            isTriangle &&
            ( mover.origin - obstacle.Support( obstacle.front ) ).dot( obstacle.front ) < -cTouch;
        if ( isBehind || ( entering && direction.dot( now.normal ) > -cAlong ) )
            return {};
        return ToHit( now, now.gap );
    }

    // The plane between the two cannot be crossed without notice: advance to just before it, and look again.
    const Vec start = mover.origin;
    double travelled = 0;
    for ( int advance = 0; advance < cMostAdvances; ++advance )
    {
        const double approach = -direction.dot( now.normal );
        if ( approach <= ( now.gap <= cTouch ? cAlong : 0 ) )
            return {};
        if ( now.gap <= cTouch )
            break;
        travelled += ( now.gap - cTouch / 2 ) / approach;
        if ( travelled > distance )
            return {};
        mover.origin = start + direction * travelled;
        const auto next = FindDistance( mover, obstacle );
        if ( !next )
            break;
        now = *next;
    }
    return ToHit( now, travelled );
}

} // namespace physx::detail
