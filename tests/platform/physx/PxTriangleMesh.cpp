#include <platform/physx/PxTriangleMesh.h>

#include <stdexcept>

#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>
#include <btBulletCollisionCommon.h>
#include <gmock/gmock.h>

using namespace physx;
using testing::ElementsAre;

namespace
{

/// A square at height 0 from (0, 0) to (1, 1): two triangles that share no point by index.
const std::vector<PxVec3> SquarePoints{
    { 0, 0, 0 }, { 0, 0, 1 }, { 1, 0, 1 }, { 0, 0, 0 }, { 1, 0, 1 }, { 1, 0, 0 }, { 0.5f, 0, 0.5f } };
const std::vector<PxTriangle> SquareTriangles{ { 0, 1, 2 }, { 3, 4, 5 } };

/// The triangles that a ray from above meets at (x, z).
std::vector<int> Hit( const PxTriangleMesh& mesh, float x, float z )
{
    struct Callback : btTriangleRaycastCallback
    {
        using btTriangleRaycastCallback::btTriangleRaycastCallback;

        btScalar reportHit( const btVector3&, btScalar fraction, int, int triangle ) override
        {
            hits.push_back( triangle );
            return fraction;
        }

        std::vector<int> hits;
    };

    const btVector3 from( x, 1, z ), to( x, -1, z );
    Callback callback( from, to );
    mesh.getShape().performRaycast( &callback, from, to );
    return callback.hits;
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

TEST( PxTriangleMesh, RaysMeetTheRightTriangleOfMany )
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
    EXPECT_THAT( Hit( *mesh, 0.2f, 0.2f ), ElementsAre( 0 ) );
    EXPECT_THAT( Hit( *mesh, 17.2f, 31.2f ), ElementsAre( 31 * Side + 17 ) );
    EXPECT_THAT( Hit( *mesh, 17.8f, 31.8f ), ElementsAre() );
    EXPECT_THAT( Hit( *mesh, -1, 0 ), ElementsAre() );
}

TEST( PxTriangleMesh, DamagedBytesAreRefused )
{
    const std::vector<char> cooked = cookTriangleMesh( SquarePoints, SquareTriangles );
    for ( std::size_t i = 0; i < cooked.size(); ++i )
    {
        EXPECT_FALSE( createTriangleMesh( std::span( cooked ).first( i ) ) ) << "cut at " << i;
        std::vector<char> damaged = cooked;
        damaged[i] ^= 0x40;
        EXPECT_FALSE( createTriangleMesh( damaged ) ) << "changed at " << i;
    }
}

TEST( PxTriangleMesh, NothingToCookIsAnError )
{
    EXPECT_THROW( cookTriangleMesh( SquarePoints, {} ), std::runtime_error );
    EXPECT_THROW(
        cookTriangleMesh( SquarePoints, std::vector<PxTriangle>{ { 0, 0, 1 } } ), std::runtime_error );
}
