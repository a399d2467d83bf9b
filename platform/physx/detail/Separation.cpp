#include "Separation.h"

#include "Bullet.h"

#include <BulletCollision/CollisionShapes/btConvexInternalShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkEpa2.h>

namespace physx::detail
{

namespace
{

constexpr int cMostRounds = 64;
constexpr double cMeetingSquared = 1e-14;
constexpr double cLeastProgress = 1e-10;

/// A point of the difference of two cores, and the point of the second that it comes from.
struct Corner
{
    Vec difference;
    Vec source;
};

/// One to three corners, and the point between them that is nearest to the origin.
struct Simplex
{
    std::array<Corner, 3> corners;
    int count = 0;
    Corner nearest;

    double GetSquared() const { return nearest.difference.magnitudeSquared(); }
};

Simplex Nearer( const Simplex& a, const Simplex& b )
{
    return a.GetSquared() <= b.GetSquared() ? a : b;
}

// In all of these `a` is the newest corner, which the answer cannot do without.
Simplex Reduce( const Corner& a, const Corner& b )
{
    const Vec edge = b.difference - a.difference;
    const double share = -a.difference.dot( edge ) / edge.magnitudeSquared();
    if ( !( share > 0 ) )
        return { { a }, 1, a };
    if ( share >= 1 )
        return { { b }, 1, b };
    return { { a, b }, 2, { a.difference + edge * share, a.source + ( b.source - a.source ) * share } };
}

Simplex Reduce( const Corner& a, const Corner& b, const Corner& c )
{
    const Vec ab = b.difference - a.difference, ac = c.difference - a.difference, normal = ab.cross( ac );
    const double squared = normal.magnitudeSquared();
    const double toB = ac.cross( a.difference ).dot( normal ) / squared;
    const double toC = a.difference.cross( ab ).dot( normal ) / squared;
    if ( !( toB >= 0 && toC >= 0 && toB + toC <= 1 ) )
        return Nearer( Reduce( a, b ), Reduce( a, c ) );
    return { { a, b, c }, 3,
        { normal * ( normal.dot( a.difference ) / squared ),
            a.source + ( b.source - a.source ) * toB + ( c.source - a.source ) * toC } };
}

Simplex Reduce( const Corner& a, const Corner& b, const Corner& c, const Corner& d )
{
    const Vec ab = b.difference - a.difference, ac = c.difference - a.difference,
              ad = d.difference - a.difference;
    const double volume = ab.cross( ac ).dot( ad );
    const auto share = [&]( const Vec& u, const Vec& v )
    { return -u.cross( v ).dot( a.difference ) / volume; };
    const Vec shares{ share( ac, ad ), share( ad, ab ), share( ab, ac ) };
    if ( shares.isFinite() && shares.minElement() >= 0 && shares.x + shares.y + shares.z <= 1 )
        return {}; // the origin is inside
    return Nearer( Nearer( Reduce( a, b, c ), Reduce( a, b, d ) ), Reduce( a, c, d ) );
}

/// A core as Bullet sees it, near the origin, where floats are finest. Its margin gives even points and lines a
/// volume, and does not change the way out.
class BulletCore final : public btConvexInternalShape
{
public:
    BulletCore( const Convex& piece, const Vec& center )
        : m_piece( piece )
        , m_center( center )
    {
        m_shapeType = CUSTOM_CONVEX_SHAPE_TYPE;
    }

    btVector3 localGetSupportingVertexWithoutMargin( const btVector3& direction ) const override
    {
        return ToBullet( PxVec3( m_piece.Support( Vec( FromBullet( direction ) ) ) - m_center ) );
    }

    void batchedUnitVectorGetSupportingVertexWithoutMargin(
        const btVector3* directions, btVector3* out, int count ) const override
    {
        for ( int i = 0; i < count; ++i )
            out[i] = localGetSupportingVertexWithoutMargin( directions[i] );
    }

    void calculateLocalInertia( btScalar, btVector3& inertia ) const override { inertia.setZero(); }

    const char* getName() const override { return "Core"; }

private:
    const Convex& m_piece;
    Vec m_center;
};

Separation MeasureAlong( const Vec& normal, const Convex& a, const Convex& b )
{
    const Vec deepest = a.Support( -normal ) - normal * a.radius;
    const double gap = ( deepest - b.Support( normal ) ).dot( normal ) - b.radius;
    return { gap, normal, deepest - normal * gap };
}

} // namespace

// The method of Gilbert, Johnson and Keerthi.
std::optional<Separation> FindDistance( const Convex& a, const Convex& b )
{
    const auto cornerAgainst = [&]( const Vec& direction )
    {
        const Vec source = b.Support( direction );
        return Corner{ a.Support( -direction ) - source, source };
    };
    const Corner start = cornerAgainst( b.kind == Convex::Kind::Solid ? a.origin - b.origin : b.front );
    Simplex simplex{ { start }, 1, start };
    for ( int round = 0; round < cMostRounds && simplex.GetSquared() > cMeetingSquared; ++round )
    {
        const Corner next = cornerAgainst( simplex.nearest.difference );
        if ( simplex.nearest.difference.dot( next.difference ) >=
             simplex.GetSquared() * ( 1 - cLeastProgress ) )
            break;
        const auto& [p, q, r] = simplex.corners;
        const Simplex reduced = simplex.count == 1   ? Reduce( next, p )
                                : simplex.count == 2 ? Reduce( next, p, q )
                                                     : Reduce( next, p, q, r );
        if ( !( reduced.GetSquared() < simplex.GetSquared() ) )
            break;
        simplex = reduced;
    }
    if ( simplex.GetSquared() <= cMeetingSquared )
        return {};
    const double distance = std::sqrt( simplex.GetSquared() );
    const Vec normal = simplex.nearest.difference / distance;
    return Separation{ distance - a.radius - b.radius, normal, simplex.nearest.source + normal * b.radius };
}

Separation FindDepth( const Convex& a, const Convex& b )
{
    if ( b.kind == Convex::Kind::HalfSpace )
        return MeasureAlong( b.front, a, b );
    const BulletCore first( a, a.origin ), second( b, a.origin );
    const btTransform& unmoved = btTransform::getIdentity();
    btGjkEpaSolver2::sResults found;
    const bool isFound =
        btGjkEpaSolver2::Penetration( &first, unmoved, &second, unmoved, { 0, 1, 0 }, found );
    Vec normal = isFound ? Vec( FromBullet( found.normal ) ).getNormalized() : Vec();
    if ( normal.isZero() )
        normal = b.kind == Convex::Kind::Triangle ? b.front : Vec{ 0, 1, 0 };
    Separation best =
        std::ranges::max( MeasureAlong( normal, a, b ), MeasureAlong( -normal, a, b ), {}, &Separation::gap );
    if ( isFound )
        best.point = a.origin + Vec( FromBullet( found.witnesses[1] ) ) +
                     best.normal * ( b.radius - second.getMargin() );
    if ( b.kind == Convex::Kind::Triangle && best.normal.dot( b.front ) < 0 )
        return MeasureAlong( b.front, a, b );
    return best;
}

} // namespace physx::detail
