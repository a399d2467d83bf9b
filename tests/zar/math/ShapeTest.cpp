#include <stdexcept>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/math/Cone.h>
#include <vorl/math/Frustum.h>

#include "Near.h"

using namespace Vorl::Math;

TEST( Aabb, GrowsFromNothing )
{
    Aabb box;
    EXPECT_TRUE( box.IsEmpty() );
    box.Merge( Aabb() );
    EXPECT_TRUE( box.IsEmpty() );
    box.Merge( Vector3( 1, 2, 3 ) );
    EXPECT_EQ( box, ( Aabb{ { 1, 2, 3 }, {} } ) );
    box.Merge( Aabb::FromCorners( { 0, 3, 3 }, { 1, 4, 5 } ) );
    EXPECT_EQ( box.GetMin(), Vector3( 0, 2, 3 ) );
    EXPECT_EQ( box.GetMax(), Vector3( 1, 4, 5 ) );
    box.Merge( Aabb() );
    EXPECT_EQ( box, Aabb::FromCorners( { 0, 2, 3 }, { 1, 4, 5 } ) );
}

TEST( Plane, TellsOnWhichSideABoxLies )
{
    const Plane plane{ { 0, -1, 0 }, 2 }; // below y = 2
    for ( const auto& [y, side] : { std::pair( 0.0f, 1 ), { 1.5f, 0 }, { 1, 0 }, { 3, 0 }, { 3.5f, -1 } } )
        EXPECT_EQ( plane.GetSide( { { 9, y, 9 }, { 5, 1, 5 } } ), side ) << y;
}

TEST( Frustum, MovesItsPlanesOutwards )
{
    Frustum frustum;
    frustum.planes[5] = { { 0, 0, 1 }, 0 };
    const Aabb outside{ { 0, 0, -0.5f }, {} };
    EXPECT_EQ( frustum.GetPlane( 5 ).GetSide( outside ), -1 );
    frustum.AddMargin( 1 );
    EXPECT_EQ( frustum.GetPlane( 5 ).GetSide( outside ), 1 );
    EXPECT_EQ( frustum.GetPlane( 0 ), ( Plane{ {}, 1 } ) );

    ReportRecorder reports;
    EXPECT_THROW( frustum.GetPlane( 6 ), std::out_of_range );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "idx < PLANE_COUNT" } );
}

TEST( Frustum, SeesWhatNoPlaneHasBehindIt )
{
    Frustum cube; // from -1 to 1
    cube.planes[0] = { { 1, 0, 0 }, 1 };
    cube.planes[1] = { { -1, 0, 0 }, 1 };
    cube.planes[2] = { { 0, 1, 0 }, 1 };
    cube.planes[3] = { { 0, -1, 0 }, 1 };
    cube.planes[4] = { { 0, 0, 1 }, 1 };
    cube.planes[5] = { { 0, 0, -1 }, 1 };
    for ( const auto& [x, seen] :
        { std::pair( 0.0f, true ), { 1.4f, true }, { 1.6f, false }, { -1.6f, false } } )
    {
        EXPECT_EQ( cube.CanSee( Aabb{ { 0, x, 0 }, Vector3( 0.5f ) } ), seen ) << x;
        EXPECT_EQ( cube.CanSee( Sphere{ 0.5f, { 0, 0, x } } ), seen ) << x;
    }
}

TEST( Cone, FitsIntoItsBounds )
{
    const Aabb bounds = Cone( { 1, 1, 1 }, { 0, 0, 2 }, Degree{ 90 } ).GetBounds();
    EXPECT_PRED2( Near, bounds.GetMin(), Vector3( -1, -1, 1 ) );
    EXPECT_PRED2( Near, bounds.GetMax(), Vector3( 3, 3, 3 ) );
    // Slanted, the edge of the base reaches equally far along all three axes.
    const Aabb slanted = Cone( {}, Vector3( 1 ), Degree{ 90 } ).GetBounds();
    EXPECT_PRED2( Near, slanted.GetMax(), Vector3( 1 + std::sqrt( 2.0f ) ) );

    ReportRecorder reports;
    Cone( {}, { 1, 0, 0 }, Degree{ 0 } );
    Cone( {}, { 1, 0, 0 }, Degree{ 180 } );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "m_halfAngle.ValueInRadians( ) > 0", "m_halfAngle.ValueInRadians( ) < M_PI_2" } ) );
}
