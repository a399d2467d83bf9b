#include "Geometries.h"

using namespace physx;

namespace
{

template<class Create>
void ExpectDamageIsRefused( const std::vector<char>& cooked, Create create )
{
    EXPECT_TRUE( create( cooked ) );
    for ( std::size_t i = 0; i < cooked.size(); ++i )
    {
        EXPECT_FALSE( create( std::span( cooked ).first( i ) ) ) << "cut at " << i;
        std::vector<char> damaged = cooked;
        damaged[i] ^= 0x40;
        EXPECT_FALSE( create( damaged ) ) << "changed at " << i;
    }
}

} // namespace

TEST( Cooking, DamagedBytesAreRefused )
{
    ExpectDamageIsRefused( cookTriangleMesh( cCubeCorners, cCubeSides ), createTriangleMesh );
    ExpectDamageIsRefused( cookConvexMesh( cCubeCorners ), createConvexMesh );
    ExpectDamageIsRefused( cookHeightField( 3, 2, std::vector( 6, 1.f ) ), createHeightField );
}

TEST( Cooking, AHullKeepsItsCornersAndKnowsItsMass )
{
    const std::vector<PxVec3> points{
        { 1, 1, 1 }, { 5, 1, 1 }, { 1, 4, 1 }, { 1, 1, 3 }, { 1.5f, 1.5f, 1.5f } };
    const auto hull = createConvexMesh( cookConvexMesh( points ) );
    EXPECT_THAT( hull->getVertices(), testing::UnorderedElementsAreArray( points.data(), 4 ) );
    EXPECT_NEAR( hull->getVolume(), 4, 1e-4f );
    EXPECT_THAT( hull->getCenterOfMass(), IsAt( { 2, 1.75f, 1.5f } ) );
}

TEST( Cooking, WhatIsNoHullOrNoGridIsAnError )
{
    EXPECT_THROW( cookConvexMesh( std::span( cCubeCorners ).first( 4 ) ), std::runtime_error );
    EXPECT_THROW( cookConvexMesh( std::vector<PxVec3>( 5 ) ), std::runtime_error );
    EXPECT_THROW( cookHeightField( 1, 4, std::vector( 4, 0.f ) ), std::runtime_error );
    EXPECT_THROW( cookHeightField( 2, 3, std::vector( 4, 0.f ) ), std::runtime_error );
    EXPECT_THROW( cookHeightField( 2, 2, std::vector( 4, NAN ) ), std::runtime_error );
}
