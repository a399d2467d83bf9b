#include <platform/physx/PxTriangleMesh.h>

#include <stdexcept>

#include <gmock/gmock.h>

using namespace physx;
using testing::ElementsAre;

namespace
{

/// A square at height 0 from (0, 0) to (1, 1): two triangles that share no point by index.
const std::vector<PxVec3> SquarePoints{
    { 0, 0, 0 }, { 0, 0, 1 }, { 1, 0, 1 }, { 0, 0, 0 }, { 1, 0, 1 }, { 1, 0, 0 }, { 0.5f, 0, 0.5f } };
const std::vector<PxTriangle> SquareTriangles{ { 0, 1, 2 }, { 3, 4, 5 } };

/// The first corners of the triangles that the search finds for a line from above at (x, z).
std::vector<PxVec3> Find( const PxTriangleMesh& mesh, float x, float z )
{
    std::vector<PxVec3> found;
    mesh.visitTriangles( PxVec3{ x, 1, z }, PxVec3{ x, -1, z },
        [&]( const PxCorners& corners, std::uint32_t ) { found.push_back( corners[0] ); } );
    return found;
}

} // namespace

TEST( PxTriangleMesh, CookingWeldsPointsAndDropsTrianglesWithoutArea )
{
    std::vector<PxTriangle> triangles = SquareTriangles;
    triangles.push_back( { 0, 3, 2 } ); // two corners in one place
    triangles.push_back( { 0, 6, 2 } ); // on one line
    const auto mesh = createTriangleMesh( cookTriangleMesh( SquarePoints, triangles ) );
    ASSERT_TRUE( mesh );
    EXPECT_THAT( mesh->getVertices(),
        ElementsAre( PxVec3{ 0, 0, 0 }, PxVec3{ 0, 0, 1 }, PxVec3{ 1, 0, 1 }, PxVec3{ 1, 0, 0 } ) );
    EXPECT_THAT( mesh->getTriangles(), ElementsAre( PxTriangle{ 0, 1, 2 }, PxTriangle{ 0, 2, 3 } ) );
}

TEST( PxTriangleMesh, SearchesFindTheRightTriangleOfMany )
{
    constexpr int Side = 40;
    std::vector<PxVec3> points;
    std::vector<PxTriangle> triangles;
    for ( int i = 0; i < Side * Side; ++i )
    {
        const float x = float( i % Side ), z = float( i / Side );
        const auto first = std::uint32_t( points.size() );
        points.insert( points.end(), { { x, 0, z }, { x, 0, z + 1 }, { x + 1, 0, z } } );
        triangles.push_back( { first, first + 1, first + 2 } );
    }
    const auto mesh = createTriangleMesh( cookTriangleMesh( points, triangles ) );
    ASSERT_TRUE( mesh );
    EXPECT_THAT( Find( *mesh, 0.2f, 0.2f ), ElementsAre( PxVec3{ 0, 0, 0 } ) );
    EXPECT_THAT( Find( *mesh, 17.2f, 31.2f ), ElementsAre( PxVec3{ 17, 0, 31 } ) );
    EXPECT_THAT( Find( *mesh, -1, 0 ), ElementsAre() );
}

TEST( PxTriangleMesh, NothingToCookIsAnError )
{
    EXPECT_THROW( cookTriangleMesh( SquarePoints, {} ), std::runtime_error );
    EXPECT_THROW(
        cookTriangleMesh( SquarePoints, std::vector<PxTriangle>{ { 0, 0, 1 } } ), std::runtime_error );
}
