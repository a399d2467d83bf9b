#include "BodyShape.h"

#include "../PxConvexMesh.h"
#include "Bullet.h"
#include "Pieces.h"

#include <numbers>

#include <btBulletCollisionCommon.h>

namespace physx::detail
{

namespace
{

/// A triangle mesh or height field at any scale, which shares the cooked data.
class SurfaceShape final : public btConcaveShape
{
public:
    explicit SurfaceShape( const PxGeometryHolder& geometry )
        : m_geometry( geometry )
    {
        m_shapeType = FAST_CONCAVE_MESH_PROXYTYPE; // the "custom" one is taken for a distance field
    }

    void processAllTriangles(
        btTriangleCallback* callback, const btVector3& low, const btVector3& high ) const override
    {
        int index = 0;
        VisitTriangles( m_geometry, { FromBullet( low ), FromBullet( high ) },
            [&]( const PxCorners& corners )
            {
                btVector3 triangle[] = {
                    ToBullet( corners[0] ), ToBullet( corners[1] ), ToBullet( corners[2] ) };
                callback->processTriangle( triangle, 0, index++ );
            } );
    }

    void getAabb( const btTransform& pose, btVector3& low, btVector3& high ) const override
    {
        const PxBounds3 bounds = m_geometry.getBounds( FromBullet( pose ) );
        low = ToBullet( bounds.minimum );
        high = ToBullet( bounds.maximum );
    }

    void setLocalScaling( const btVector3& ) override {}

    const btVector3& getLocalScaling() const override { return m_unscaled; }

    void calculateLocalInertia( btScalar, btVector3& inertia ) const override { inertia.setZero(); }

    const char* getName() const override { return "Surface"; }

private:
    PxGeometryHolder m_geometry;
    btVector3 m_unscaled{ 1, 1, 1 };
};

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
        },
        [&]( const PxBoxGeometry& box )
        {
            shape = std::make_shared<btBoxShape>( ToBullet( box.halfExtents ) );
            volume = 8 * box.halfExtents.x * box.halfExtents.y * box.halfExtents.z;
            innerRadius = box.halfExtents.minElement();
        },
        [&]( const PxConvexMeshGeometry& geometry )
        {
            const auto& [mesh, scale] = geometry;
            const PxVec3 center = mesh->getCenterOfMass();
            auto hull = std::make_shared<btConvexHullShape>();
            hull->setMargin( 0 );
            for ( const PxVec3& vertex : mesh->getVertices() )
                hull->addPoint( ToBullet( ( vertex - center ).multiply( scale ) ), false );
            hull->recalcLocalAabb();
            shape = hull;
            pose.p = pose.transform( center.multiply( scale ) );
            volume = mesh->getVolume() * std::abs( scale.x * scale.y * scale.z );
            innerRadius = PxMaxExtent;
            for ( const PxPlane& plane : mesh->getPlanes() )
                innerRadius = std::min(
                    innerRadius, -( plane.n.dot( center ) + plane.d ) / plane.n.divide( scale ).magnitude() );
        },
        [&]( const auto& ) { shape = std::make_shared<SurfaceShape>( desc.geometry ); } );
    // With a margin, bodies would rest that much above the ground.
    shape->setMargin( 0 );
}

} // namespace physx::detail
