#pragma once

#include "Bullet.h"
#include "Pieces.h"

#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <btBulletCollisionCommon.h>

namespace physx::detail
{

/// The pieces of a floor never meet exactly: over a rim or an edge that stands out by less, things slide on.
constexpr float cLowStep = 5e-3f;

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
        VisitTriangles( m_geometry, { FromBullet( low ), FromBullet( high ) },
            [&]( const PxCorners& corners, std::uint32_t index )
            {
                btVector3 triangle[] = {
                    ToBullet( corners[0] ), ToBullet( corners[1] ), ToBullet( corners[2] ) };
                callback->processTriangle( triangle, 0, int( index ) );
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

    const PxGeometryHolder& GetGeometry() const { return m_geometry; }

private:
    PxGeometryHolder m_geometry;
    btVector3 m_unscaled{ 1, 1, 1 };
};

inline PxVec3 GetNormal( const PxCorners& corners )
{
    return ( corners[1] - corners[0] ).cross( corners[2] - corners[0] ).getNormalized();
}

/// Takes in the contacts of two bodies. Each triangle of a surface gives its own without knowing the others, and so
/// also the sides of edges that lie inside flat or hollow ground, over which bodies would trip: here those are left
/// out or turned upright.
class SurfaceContacts final : public btManifoldResult
{
public:
    using btManifoldResult::btManifoldResult;

    void addContactPoint( const btVector3& normal, const btVector3& point, btScalar distance ) override;
};

} // namespace physx::detail
