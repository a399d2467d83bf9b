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

/// Where shapes just touch, Bullet may name any direction: in a wrong one they overlap by more than it says.
constexpr float cDepthSlack = 1e-3f;

/// The normal that a contact at a point of a triangle may have: its own if it is upright, or stands between those of
/// the two sides of an edge that sticks out. `slidesOver` tells whether the body is over a side, but for a little, whose
/// front and one of whose points it is given.
PxVec3 StraightenNormal( const PxGeometryHolder& surface, std::uint32_t triangle, const PxCorners& corners,
    const PxVec3& point, const PxVec3& normal, const auto& slidesOver )
{
    const PxVec3 front = GetNormal( corners );
    const float rise = normal.dot( front );
    if ( rise > 0 && ( normal - front * rise ).magnitudeSquared() < cLean * cLean )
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
        {
            if ( slidesOver( front, corners[edge] ) )
                continue;
            return normal;
        }
        const PxVec3 beyond = GetNormal( *neighbour );
        const float mostLean = beyond.dot( outwards ), leastRise = beyond.dot( front );
        if ( mostLean <= 0 )
            continue;
        if ( lean * leastRise <= rise * mostLean && !slidesOver( beyond, corners[edge] ) )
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
    const auto& solid = static_cast<const btConvexShape&>( *other.getCollisionShape() );
    const btTransform &pose = side.getWorldTransform(), &otherPose = other.getWorldTransform();
    const PxCorners corners{ FromBullet( triangle.m_vertices1[0] ), FromBullet( triangle.m_vertices1[1] ),
        FromBullet( triangle.m_vertices1[2] ) };
    const float slowWay = Body::Of( other.getCollisionObject() ).GetSlowWay();
    // How far the body is from what is behind a point, if it has to go this way.
    const auto getGap = [&]( const btVector3& up, const btVector3& at )
    { return up.dot( otherPose( solid.localGetSupportingVertex( -up * otherPose.getBasis() ) ) - at ); };

    if ( distance <= 0 && getGap( normal, point ) < distance - cDepthSlack )
        return;
    btVector3 up = normal;
    const PxVec3 center = FromBullet( pose.invXform( otherPose.getOrigin() ) );
    if ( ( center - corners[0] ).dot( GetNormal( corners ) ) >= -slowWay )
    {
        const PxVec3 found = FromBullet( normal * pose.getBasis() );
        const PxVec3 straight = StraightenNormal( surface.GetGeometry(), std::uint32_t( side.m_index ),
            corners, FromBullet( pose.invXform( point ) ), found,
            [&]( const PxVec3& front, const PxVec3& at )
            {
                return getGap( pose.getBasis() * ToBullet( front ), pose( ToBullet( at ) ) ) >
                       -std::min( cLowStep, slowWay );
            } );
        if ( straight != found )
            up = pose.getBasis() * ToBullet( straight );
    }
    if ( distance > 0 )
    {
        if ( up == normal )
            btManifoldResult::addContactPoint( normal, point, distance );
        return;
    }
    const btScalar gap = getGap( up, point );
    if ( gap < distance - slowWay )
        return; // it only touches the rim of this side, and lies on another
    // Against a triangle, which has no volume, Bullet may overrate the depth by far.
    const btScalar depth = std::max( distance, gap );
    // What is round rolls on to the point that faces this way.
    const btVector3 touched = point + normal * distance + ( normal - up ) * GetRoundness( solid );
    btManifoldResult::addContactPoint( up, touched - up * depth, depth );
}

} // namespace physx::detail
