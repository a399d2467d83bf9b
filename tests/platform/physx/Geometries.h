#pragma once

#include <platform/physx/PxConvexMesh.h>
#include <platform/physx/PxHeightField.h>
#include <platform/physx/PxScene.h>

#include <gmock/gmock.h>

namespace physx
{

inline void PrintTo( const PxVec3& v, std::ostream* out )
{
    *out << v.x << ' ' << v.y << ' ' << v.z;
}

MATCHER_P2( IsNear, expected, tolerance, "" )
{
    return ( arg - expected ).magnitude() <= tolerance;
}

inline auto IsAt( const PxVec3& expected, float tolerance = 1e-3f )
{
    return IsNear( expected, tolerance );
}

inline PxQuat Turn( const PxVec3& axis, float degrees )
{
    const float half = degrees * 3.14159265f / 360;
    const PxVec3 v = axis.getNormalized() * std::sin( half );
    return { v.x, v.y, v.z, std::cos( half ) };
}

/// Turns +x, which planes face and capsules lie along, upwards.
inline const PxQuat cUpright = Turn( { 0, 0, 1 }, 90 );

/// The corners of the cube from -1 to 1, and its sides.
inline const std::vector<PxVec3> cCubeCorners{ { -1, -1, -1 }, { 1, -1, -1 }, { -1, 1, -1 }, { 1, 1, -1 },
    { -1, -1, 1 }, { 1, -1, 1 }, { -1, 1, 1 }, { 1, 1, 1 } };
inline const std::vector<PxTriangle> cCubeSides{ { 0, 2, 1 }, { 1, 2, 3 }, { 4, 5, 6 }, { 5, 7, 6 },
    { 0, 1, 4 }, { 1, 5, 4 }, { 2, 6, 3 }, { 3, 6, 7 }, { 0, 4, 2 }, { 2, 4, 6 }, { 1, 3, 5 }, { 3, 7, 5 } };

inline PxGeometryHolder MakeHullBox( const PxVec3& half )
{
    return PxConvexMeshGeometry{ createConvexMesh( cookConvexMesh( cCubeCorners ) ), half };
}

inline PxGeometryHolder MakeMeshBox( const PxVec3& half )
{
    return PxTriangleMeshGeometry{ createTriangleMesh( cookTriangleMesh( cCubeCorners, cCubeSides ) ), half };
}

/// Grounds of every kind whose top is at height 0, at least from -20 to 20.
inline std::vector<PxShapeDesc> MakeGrounds()
{
    const PxVec3 half{ 20, 1, 20 };
    const PxTransform sunk{ { 0, -1, 0 } };
    const PxHeightFieldGeometry field{
        createHeightField( cookHeightField( 21, 11, std::vector( 21 * 11, 2.f ) ) ), { 2, 0.5f, 4 } };
    return { { PxPlaneGeometry(), { {}, cUpright } }, { PxBoxGeometry{ half }, sunk },
        { MakeHullBox( half ), sunk }, { MakeMeshBox( half ), sunk }, { MakeMeshBox( { -20, 1, 20 } ), sunk },
        { field, { { -20, -1, -20 } } } };
}

inline PxRigidActor* AddStatic(
    PxScene& scene, const PxGeometryHolder& geometry, const PxTransform& pose = {} )
{
    return scene.createActor( { .pose = pose, .shapes = { { geometry } } } );
}

} // namespace physx
