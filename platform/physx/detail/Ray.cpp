#include "Ray.h"

#include "../PxConvexMesh.h"
#include "../PxHeightField.h"
#include "BoxFinder.h"
#include "Convex.h"

namespace physx::detail
{

namespace
{

/// What the search in a mesh is widened by, and the share that each triangle is: no ray slips between two.
constexpr float cSearchSlack = 1e-2f;
constexpr double cEdgeSlack = 1e-6;

/// Where a ray enters, in the frame of the geometry. Without a normal it began inside.
struct Entry
{
    double distance = 0;
    Vec normal;
};

/// What is left of a ray behind some planes.
class Clipper
{
public:
    explicit Clipper( const Ray& ray )
        : m_origin( ray.origin )
        , m_direction( ray.direction )
        , m_leave( ray.length )
    {
    }

    void Clip( const PxPlane& plane )
    {
        const Vec normal( plane.n );
        const double height = normal.dot( m_origin ) + plane.d, rise = normal.dot( m_direction );
        if ( rise > 0 )
            m_leave = std::min( m_leave, -height / rise );
        else if ( rise == 0 && height > 0 )
            m_leave = -1;
        else if ( rise < 0 && -height / rise > m_entry.distance )
            m_entry = { -height / rise, normal };
    }

    std::optional<Entry> GetEntry() const
    {
        return m_entry.distance <= m_leave ? std::optional( m_entry ) : std::nullopt;
    }

private:
    Vec m_origin;
    Vec m_direction;
    double m_leave;
    Entry m_entry;
};

std::optional<Entry> EnterPlanes( const Ray& ray, std::span<const PxPlane> planes )
{
    Clipper clipper( ray );
    for ( const PxPlane& plane : planes )
        clipper.Clip( plane );
    return clipper.GetEntry();
}

/// A sphere around the origin; or a cylinder, if one axis is left out of both vectors.
std::optional<Entry> EnterRound( const Vec& origin, const Vec& direction, double radius )
{
    const double outside = origin.magnitudeSquared() - radius * radius, approach = -origin.dot( direction );
    if ( outside <= 0 )
        return Entry();
    const double root = approach * approach - direction.magnitudeSquared() * outside;
    if ( approach <= 0 || root < 0 )
        return {};
    const double distance = outside / ( approach + std::sqrt( root ) );
    return Entry{ distance, origin + direction * distance };
}

std::optional<Entry> EnterCapsule( const Ray& ray, const PxCapsuleGeometry& capsule )
{
    const Vec origin( ray.origin ), direction( ray.direction );
    const auto side =
        EnterRound( { 0, origin.y, origin.z }, { 0, direction.y, direction.z }, capsule.radius );
    if ( !side )
        return {};
    const double along = origin.x + direction.x * side->distance;
    if ( std::abs( along ) <= capsule.halfHeight )
        return side;
    return EnterRound(
        origin - Vec{ std::copysign( capsule.halfHeight, along ), 0, 0 }, direction, capsule.radius );
}

std::optional<Entry> EnterTriangle( const Ray& ray, const PxCorners& corners )
{
    const Vec first( corners[0] ), u = Vec( corners[1] ) - first, v = Vec( corners[2] ) - first;
    const Vec direction( ray.direction ), normal = u.cross( v ), offset = Vec( ray.origin ) - first;
    const double approach = -direction.dot( normal ), height = offset.dot( normal );
    if ( approach <= 0 || height < 0 )
        return {};
    const Vec across = offset.cross( direction );
    const double toU = v.dot( across ) / approach, toV = -u.dot( across ) / approach;
    if ( toU < -cEdgeSlack || toV < -cEdgeSlack || toU + toV > 1 + cEdgeSlack )
        return {};
    return Entry{ height / approach, normal };
}

} // namespace

void Raycast( const Ray& ray, const PxGeometryHolder& geometry, const PxTransform& pose,
    PxVisitor<const PxQueryHit&> report )
{
    // Into the frame of the geometry, where distances count in lengths of the direction, and so stay the same.
    const PxVec3 scale =
        geometry.visit( []<class Mesh>( const PxMeshGeometry<Mesh>& cooked ) { return cooked.scale; },
            []( const auto& ) {
                return PxVec3{ 1, 1, 1 };
            } );
    const Ray local{ pose.transformInv( ray.origin ).divide( scale ),
        pose.q.rotateInv( ray.direction ).divide( scale ), ray.length };
    const auto enter = [&]( const std::optional<Entry>& entry )
    {
        if ( !entry || entry->distance > ray.length )
            return;
        const PxVec3 normal( entry->normal.divide( Vec( scale ) ).getNormalized() );
        report( { .position = ray.At( float( entry->distance ) ),
            .normal = normal.isZero() ? -ray.direction : pose.q.rotate( normal ),
            .distance = float( entry->distance ) } );
    };
    geometry.visit( [&]( const PxSphereGeometry& sphere )
        { enter( EnterRound( Vec( local.origin ), Vec( local.direction ), sphere.radius ) ); },
        [&]( const PxPlaneGeometry& ) {
            enter( EnterPlanes( local, std::array{ PxPlane{ { 1, 0, 0 }, 0 } } ) );
        },
        [&]( const PxCapsuleGeometry& capsule ) { enter( EnterCapsule( local, capsule ) ); },
        [&]( const PxBoxGeometry& box )
        {
            const auto [x, y, z] = box.halfExtents;
            const PxPlane sides[] = { { { 1, 0, 0 }, -x }, { { -1, 0, 0 }, -x }, { { 0, 1, 0 }, -y },
                { { 0, -1, 0 }, -y }, { { 0, 0, 1 }, -z }, { { 0, 0, -1 }, -z } };
            enter( EnterPlanes( local, sides ) );
        },
        [&]( const PxConvexMeshGeometry& hull ) { enter( EnterPlanes( local, hull.mesh->getPlanes() ) ); },
        [&]( const auto& surface )
        {
            const PxBounds3 bounds = surface.mesh->getLocalBounds().fattened( cSearchSlack );
            const auto [from, to] = BoxFinder( local.origin, local.direction )
                                        .Clip( BoxFinder::ToLanes( bounds.minimum ),
                                            BoxFinder::ToLanes( bounds.maximum ), local.length );
            if ( from <= to )
                surface.mesh->visitTriangles( local.At( from - cSearchSlack ), local.At( to + cSearchSlack ),
                    [&]( const PxCorners& corners, std::uint32_t )
                    { enter( EnterTriangle( local, corners ) ); } );
        } );
}

} // namespace physx::detail
