#include "Surface.h"

#include "Body.h"

namespace physx::detail
{

namespace
{

/// A contact leans if its normal is farther off than this.
constexpr float cLean = 1e-3f;

/// How near an edge a contact belongs to it.
constexpr float cEdgeWidth = 2e-3f;

PxVec3 GetNormal( const PxCorners& corners )
{
    return ( corners[1] - corners[0] ).cross( corners[2] - corners[0] ).getNormalized();
}

/// The normal that a contact at a point of a triangle may have with a body around some centre: its own if it is
/// upright, or stands between those of the two sides of an edge that sticks out.
PxVec3 StraightenNormal( const PxGeometryHolder& surface, std::uint32_t triangle, const PxCorners& corners,
    const PxVec3& point, const PxVec3& normal, const PxVec3& center, float sunkDepth )
{
    const PxVec3 front = GetNormal( corners );
    const float rise = normal.dot( front );
    const bool isBehind = ( center - corners[0] ).dot( front ) < -sunkDepth;
    if ( isBehind || ( rise > 0 && ( normal - front * rise ).magnitudeSquared() < cLean * cLean ) )
        return normal;
    PxVec3 best = front;
    for ( int edge = 0; edge < 3; ++edge )
    {
        const PxVec3 outwards = ( corners[( edge + 1 ) % 3] - corners[edge] ).cross( front ).getNormalized();
        const float lean = normal.dot( outwards );
        if ( lean <= 0 || ( point - corners[edge] ).dot( outwards ) < -cEdgeWidth )
            continue;
        const auto neighbour = GetNeighbour( surface, triangle, edge );
        if ( !neighbour )
            return normal;
        const PxVec3 beyond = GetNormal( *neighbour );
        const float mostLean = beyond.dot( outwards ), leastRise = beyond.dot( front );
        if ( mostLean <= 0 )
            continue;
        if ( lean * leastRise <= rise * mostLean )
            return normal;
        best = beyond;
    }
    return best;
}

/// The radius that all of its surface has around its core.
btScalar GetRoundness( const btConvexShape& shape )
{
    if ( shape.getShapeType() == SPHERE_SHAPE_PROXYTYPE )
        return static_cast<const btSphereShape&>( shape ).getRadius();
    if ( shape.getShapeType() == CAPSULE_SHAPE_PROXYTYPE )
        return static_cast<const btCapsuleShape&>( shape ).getRadius();
    return 0;
}

} // namespace

void SurfaceContacts::addContactPoint( const btVector3& normal, const btVector3& point, btScalar distance )
{
    const auto isTriangle = []( const btCollisionObjectWrapper& side )
    { return side.getCollisionShape()->getShapeType() == TRIANGLE_SHAPE_PROXYTYPE; };
    const bool isFirst = isTriangle( *m_body0Wrap );
    if ( !isFirst && !isTriangle( *m_body1Wrap ) )
        return btManifoldResult::addContactPoint( normal, point, distance );

    const btCollisionObjectWrapper &side = isFirst ? *m_body0Wrap : *m_body1Wrap,
                                   &other = isFirst ? *m_body1Wrap : *m_body0Wrap;
    const auto& surface = static_cast<const SurfaceShape&>( *side.m_parent->getCollisionShape() );
    const auto& triangle = static_cast<const btTriangleShape&>( *side.getCollisionShape() );
    const btTransform& pose = side.getWorldTransform();
    const PxVec3 found = FromBullet( normal * pose.getBasis() );
    const PxVec3 straight = StraightenNormal( surface.GetGeometry(), std::uint32_t( side.m_index ),
        { FromBullet( triangle.m_vertices1[0] ), FromBullet( triangle.m_vertices1[1] ),
            FromBullet( triangle.m_vertices1[2] ) },
        FromBullet( pose.invXform( point ) ), found,
        FromBullet( pose.invXform( other.getWorldTransform().getOrigin() ) ),
        Body::Of( other.getCollisionObject() ).GetSlowWay() );
    if ( distance > 0 )
    {
        if ( straight == found )
            btManifoldResult::addContactPoint( normal, point, distance );
        return;
    }
    // Against a triangle, which has no volume, Bullet may overrate the depth by far.
    const btVector3 up = pose.getBasis() * ToBullet( straight );
    const auto& solid = static_cast<const btConvexShape&>( *other.getCollisionShape() );
    const btTransform& otherPose = other.getWorldTransform();
    const btVector3 lowest = otherPose( solid.localGetSupportingVertex( -up * otherPose.getBasis() ) );
    const btScalar depth = std::max( distance, up.dot( lowest - point ) );
    // What is round rolls on to the point that faces this way.
    const btVector3 touched = point + normal * distance + ( normal - up ) * GetRoundness( solid );
    btManifoldResult::addContactPoint( up, touched - up * depth, depth );
}

} // namespace physx::detail
