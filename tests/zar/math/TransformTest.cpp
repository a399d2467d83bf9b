#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include "Near.h"

using namespace Vorl::Math;

namespace
{

const Quaternion cTurn = Quaternion::FromAxis( { 0, 0.6f, 0.8f }, Degree{ 70 } );
const Transform cParent{ cTurn, { 1, 2, 3 }, { 2, 3, 4 } };
const Transform cChild{ Quaternion::FromAxis( { 1, 0, 0 }, Degree{ -30 } ), { 5, 0, -1 }, { 1, 0.5f, 1 } };
const Vector3 cPoint( -1, 7, 2 );

void ExpectNear( const Transform& a, const Transform& b )
{
    EXPECT_PRED2( SameTurn, a.orientation, b.orientation );
    EXPECT_PRED2( Near, a.position, b.position );
    EXPECT_PRED2( Near, a.scale, b.scale );
}

} // namespace

TEST( Transform, LeadsIntoAParentAndBack )
{
    const Transform world = Transform::Combine( cParent, cChild );
    EXPECT_PRED2( Near, world.position, cParent.TransformPoint( cChild.position ) );
    ExpectNear( Transform::ToLocal( cParent, world ), cChild );
    ExpectNear( Transform::Combine( cParent.Inverse(), cParent ), {} );

    const Transform unscaled{ cParent.orientation, cParent.position };
    EXPECT_PRED2( Near, unscaled.InverseTransformPoint( unscaled.TransformPoint( cPoint ) ), cPoint );

    const Transform doubled{ {}, { 10, 0, 0 }, Vector3( 2 ) };
    EXPECT_EQ( Transform::ToLocal( doubled, { {}, { 14, 0, 0 } } ),
        ( Transform{ {}, { 2, 0, 0 }, Vector3( 0.5f ) } ) );
}

TEST( Transform, UnderAMirroredParentEverythingIsItsMirrorImage )
{
    const Transform grandChild{ cTurn, { 0, 4, 1 }, Vector3( 3 ) };
    for ( const Vector3& scale : { Vector3( -2, 2, 2 ), { 2, -2, -2 }, Vector3( -2 ) } )
    {
        const Transform mirrored{ cTurn, { 1, 2, 3 }, scale };
        const Transform child = Transform::Combine( mirrored, { cChild.orientation, cChild.position } );
        EXPECT_PRED2( Near, Transform::Combine( child, grandChild ).TransformPoint( cPoint ),
            mirrored.TransformPoint( Transform{ cChild.orientation, cChild.position }.TransformPoint(
                grandChild.TransformPoint( cPoint ) ) ) );
        ExpectNear( Transform::ToLocal( mirrored, child ), { cChild.orientation, cChild.position } );
        ExpectNear( Transform::Combine( mirrored.Inverse(), mirrored ), {} );
    }
}

TEST( Transform, WhatIsMirroredLooksWhereItsMirrorImageDoes )
{
    for ( const Vector3& scale :
        { Vector3( 1 ), { -1, 1, 1 }, { 1, -1, 1 }, { 1, 1, -1 }, { -1, -1, 1 }, Vector3( -1 ) } )
    {
        const Transform parent{ cTurn, {}, scale };
        const Transform child = Transform::Combine( parent, { cChild.orientation * cTurn } );
        EXPECT_PRED2( Near, child.GetForward(), child.TransformPoint( { 1, 0, 0 } ) );
        EXPECT_PRED2(
            Near, RotateVector( child.GetGaze(), { 0, 1, 0 } ), child.TransformPoint( { 0, 1, 0 } ) );

        Transform turned = parent;
        turned.SetForward( cPoint );
        EXPECT_PRED2( Near, turned.GetForward(), cPoint.Normalized() );
        turned.LookAlong( cPoint );
        EXPECT_PRED2( Near, RotateVector( turned.orientation, { 1, 0, 0 } ), cPoint.Normalized() );
    }
}

TEST( Transform, ReportsAParentWithoutSize )
{
    ReportRecorder reports;
    const Transform flat{ {}, {}, { 2, 0, 2 } };
    EXPECT_EQ( Transform::ToLocal( flat, { {}, { 2, 3, 4 } } ).position, Vector3( 1, 3, 2 ) );
    EXPECT_EQ( flat.Inverse().scale, Vector3( 0.5f, 1, 0.5f ) );
    EXPECT_EQ( reports.TakeAssertions().size(), 2u );
}

TEST( Transform, LooksAlongADirectionWithItsHeadUp )
{
    struct Case
    {
        Vector3 direction;
        Vector3 y;
    };

    for ( const auto& [direction, y] : {
              Case{ { 0, 0, 1 }, { 0, 1, 0 } },
              { { -5, 0, 0 }, { 0, 1, 0 } },
              { { 3, 4, 0 }, { -0.8f, 0.6f, 0 } },
              { { 0, 1, 0 }, { 1, 0, 0 } }, // straight up, where up says nothing
              { { 0, -1, 0 }, { 1, 0, 0 } },
          } )
    {
        Transform transform = cParent;
        transform.LookAlong( direction );
        EXPECT_PRED2( Near, RotateVector( transform.orientation, { 1, 0, 0 } ), direction.Normalized() );
        EXPECT_PRED2( Near, RotateVector( transform.orientation, { 0, 1, 0 } ), y );
        EXPECT_EQ( transform.position, cParent.position );
        EXPECT_EQ( transform.scale, cParent.scale );
    }
    ReportRecorder reports;
    Transform transform = cParent;
    transform.LookAlong( {} );
    EXPECT_EQ( transform, cParent );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "m.Determinant( ) > 0.95f" } );
}

TEST( Transform, BlendsTheShortWayRound )
{
    const Transform opposite{ -cChild.orientation, cChild.position, cChild.scale };
    const Transform half = Transform::Blend( cParent, cChild, 0.5f );
    ExpectNear( half, Transform::Blend( cParent, opposite, 0.5f ) );
    ExpectNear( half, { Quaternion::Slerp( cParent.orientation, cChild.orientation, 0.5f ), { 3, 1, 1 },
                          { 1.5f, 1.75f, 2.5f } } );
}

TEST( Matrix4, ScalesTurnsAndMoves )
{
    const Matrix4 matrix =
        Matrix4::MakeTransform( { std::sqrt( 0.5f ), 0, 0, std::sqrt( 0.5f ) }, { 5, 6, 7 }, { 2, 3, 1 } );
    EXPECT_NEAR( matrix.rows[0].y, -3, 1e-6 );
    EXPECT_NEAR( matrix.rows[1].x, 2, 1e-6 );
    EXPECT_EQ( matrix.GetColumn( 3 ), Vector4( 5, 6, 7, 1 ) );
    EXPECT_EQ( matrix.rows[3], Vector4( 0, 0, 0, 1 ) );

    const Matrix4 general = Matrix4::MakeTransform( cParent.orientation, cParent.position, cParent.scale );
    const Vector4 point( cPoint.x, cPoint.y, cPoint.z, 1 );
    EXPECT_PRED2( Near,
        Vector3(
            Dot( general.rows[0], point ), Dot( general.rows[1], point ), Dot( general.rows[2], point ) ),
        cParent.TransformPoint( cPoint ) );

    Matrix4 columns;
    EXPECT_EQ( columns.rows[0], Vector4() );
    columns.SetColumn( 1, { 1, 2, 3, 4 } );
    EXPECT_EQ( columns.rows[2], Vector4( 0, 3, 0, 0 ) );
}
