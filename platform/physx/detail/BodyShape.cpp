#include "BodyShape.h"

#include "../PxConvexMesh.h"
#include "Bullet.h"
#include "Corners.h"
#include "Surface.h"

#include <numbers>

#include <btBulletCollisionCommon.h>

namespace physx::detail
{

namespace
{

/// Of a hull with more corners, those that lie farthest in so many directions.
constexpr std::size_t cMostCorners = 32;

std::vector<PxVec3> ChooseCorners( std::vector<PxVec3> points )
{
    if ( points.size() <= cMostCorners )
        return points;
    std::vector<PxVec3> corners;
    for ( std::size_t i = 0; i < cMostCorners; ++i )
    {
        // A spiral from pole to pole, whose turns are the golden angle apart.
        const float height = 1 - ( 2 * float( i ) + 1 ) / cMostCorners, angle = 2.3999632f * float( i );
        const float radius = std::sqrt( 1 - height * height );
        const PxVec3 direction{ radius * std::cos( angle ), height, radius * std::sin( angle ) };
        corners.push_back(
            std::ranges::max( points, {}, [&]( const PxVec3& point ) { return point.dot( direction ); } ) );
    }
    std::ranges::sort( corners );
    const auto copies = std::ranges::unique( corners );
    corners.erase( copies.begin(), copies.end() );
    return corners;
}

float GetSphereVolume( float radius )
{
    return 4 * std::numbers::pi_v<float> * radius * radius * radius / 3;
}

} // namespace

BodyShape::BodyShape( const PxShapeDesc& desc )
    : pose( desc.localPose )
{
    desc.geometry.visit(
        [&]( const PxSphereGeometry& sphere )
        {
            shape = std::make_shared<btSphereShape>( sphere.radius );
            volume = GetSphereVolume( sphere.radius );
            innerRadius = sphere.radius;
        },
        [&]( const PxPlaneGeometry& )
        { shape = std::make_shared<btStaticPlaneShape>( btVector3( 1, 0, 0 ), 0 ); },
        [&]( const PxCapsuleGeometry& capsule )
        {
            const auto [radius, halfHeight] = capsule;
            shape = std::make_shared<btCapsuleShapeX>( radius, 2 * halfHeight );
            volume = GetSphereVolume( radius ) + 2 * std::numbers::pi_v<float> * radius * radius * halfHeight;
            innerRadius = radius;
            corners = { { -halfHeight - radius, 0, 0 }, { halfHeight + radius, 0, 0 } };
        },
        [&]( const PxBoxGeometry& box )
        {
            shape = std::make_shared<btBoxShape>( ToBullet( box.halfExtents ) );
            volume = 8 * box.halfExtents.x * box.halfExtents.y * box.halfExtents.z;
            innerRadius = box.halfExtents.minElement();
            for ( int corner = 0; corner < 8; ++corner )
                corners.push_back( box.halfExtents.multiply(
                    { corner & 1 ? 1.f : -1.f, corner & 2 ? 1.f : -1.f, corner & 4 ? 1.f : -1.f } ) );
        },
        [&]( const PxConvexMeshGeometry& geometry )
        {
            const auto& [mesh, scale] = geometry;
            const PxVec3 center = mesh->getCenterOfMass();
            auto hull = std::make_shared<HullShape>();
            hull->setMargin( 0 );
            for ( const PxVec3& vertex : mesh->getVertices() )
                hull->addPoint(
                    ToBullet( corners.emplace_back( ( vertex - center ).multiply( scale ) ) ), false );
            corners = ChooseCorners( std::move( corners ) );
            hull->recalcLocalAabb();
            shape = hull;
            pose.p = pose.transform( center.multiply( scale ) );
            volume = mesh->getVolume() * std::abs( scale.x * scale.y * scale.z );
            innerRadius = PxMaxExtent;
            for ( const PxPlane& plane : mesh->getPlanes() )
            {
                const PxVec3 normal = plane.n.divide( scale );
                const float depth = -( plane.n.dot( center ) + plane.d ) / normal.magnitude();
                hull->sides.push_back( { normal.getNormalized(), -depth } );
                innerRadius = std::min( innerRadius, depth );
            }
        },
        [&]( const auto& ) { shape = std::make_shared<SurfaceShape>( desc.geometry ); } );
    for ( const PxVec3& corner : corners )
        outerRadius = std::max( outerRadius, corner.magnitude() );
    // With a margin, bodies would rest that much above the ground.
    shape->setMargin( 0 );
}

} // namespace physx::detail
