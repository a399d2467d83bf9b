#pragma once

#include "Geometries.h"

#include <map>
#include <string>

namespace physx
{

inline constexpr float cStep = 1 / 60.f;

/// Things do not meet each other, so that only the ground tells them apart.
inline constexpr PxContactFilter cGroundOnly{ 1, 2 }, cThing{ 2, 1 };

/// 120 m of level ground at height 0, in squares of one metre where it is made of triangles.
inline std::map<std::string, PxShapeDesc> MakeLevelGrounds()
{
    constexpr std::uint32_t cSide = 120;
    constexpr float cHalf = cSide / 2.f;
    std::vector<PxVec3> points;
    std::vector<PxTriangle> triangles;
    for ( std::uint32_t z = 0; z <= cSide; ++z )
        for ( std::uint32_t x = 0; x <= cSide; ++x )
        {
            const auto corner = std::uint32_t( points.size() ), next = corner + cSide + 1;
            points.push_back( { float( x ) - cHalf, 0, float( z ) - cHalf } );
            if ( x < cSide && z < cSide )
                triangles.insert(
                    triangles.end(), { { corner, next, next + 1 }, { corner, next + 1, corner + 1 } } );
        }
    const std::vector<float> heights( points.size() );
    return { { "box", { PxBoxGeometry{ { cHalf, 1, cHalf } }, { { 0, -1, 0 } } } },
        { "mesh", { PxTriangleMeshGeometry{ createTriangleMesh( cookTriangleMesh( points, triangles ) ) } } },
        { "field",
            { PxHeightFieldGeometry{ createHeightField( cookHeightField( cSide + 1, cSide + 1, heights ) ) },
                { { -cHalf, 0, -cHalf } } } } };
}

} // namespace physx
