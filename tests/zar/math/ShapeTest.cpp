#include <stdexcept>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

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
