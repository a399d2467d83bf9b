#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/math/Euler.h>
#include <vorl/math/Vector2.h>

#include "Near.h"

using namespace Vorl::Math;

namespace
{

const Vector3 cX( 1, 0, 0 );
const Vector3 cY( 0, 1, 0 );
const Vector3 cZ( 0, 0, 1 );
const Vector3 cSomewhere( 1, -2, 3 );

} // namespace

TEST( Vector, DividesAsFloatsDo )
{
    const Vector2 quotient = Vector2( 1, -1 ) / 0.0f;
    EXPECT_TRUE( std::isinf( quotient.x ) && quotient.y < 0 );
    EXPECT_TRUE( std::signbit( ( -Vector3() ).x ) );
    EXPECT_EQ( Vector3( 0, 3, 4 ).Normalized(), Vector3( 0, 0.6f, 0.8f ) );
    EXPECT_EQ( Vector3( 1e-8f, 0, 0 ).Normalized(), Vector3( 1e-8f, 0, 0 ) ) << "too short to point anywhere";
}

TEST( Quaternion, TurnsVectorsAsItsMatrixDoes )
{
    struct Case
    {
        Vector3 axis;
        float degrees;
        Vector3 xGoesTo;
    };

    // Half turns make each element of the diagonal the largest once.
    for ( const Case& c : {
              Case{ cZ, 0, cX }, { cZ, 90, cY }, { cY, 90, -cZ }, { cX, 180, cX }, { cY, 180, -cX },
              { cZ, 180, -cX }, { cX, -150, cX }, { Vector3( 1, 1, 1 ).Normalized(), 120, cY },
              { Vector3( 1, 1, 0 ).Normalized(), 180, cY }, // two alike
          } )
    {
        const Quaternion turn = Quaternion::FromAxis( c.axis, Degree{ c.degrees } );
        const Matrix3 matrix = turn.ToRotationMatrix();
        EXPECT_PRED2( Near, RotateVector( turn, cX ), c.xGoesTo );
        EXPECT_PRED2( Near, RotateVector( turn, cSomewhere ), matrix * cSomewhere );
        EXPECT_PRED2( SameTurn, Quaternion::FromRotationMatrix( matrix ), turn );
        EXPECT_PRED2( Near, RotateVector( turn * turn, cSomewhere ), matrix * matrix * cSomewhere );
        EXPECT_PRED2( Near, RotateVector( turn.Conjugate() * turn, cSomewhere ), cSomewhere );
    }
    EXPECT_EQ( Quaternion::FromRotationMatrix( Matrix3() ), Quaternion() );
    EXPECT_EQ( RotateVector( Quaternion( 2, 0, 0, 0 ), cX ), cX * 4 ) << "nothing is normalised on the way";
}

TEST( Quaternion, RotatesFurtherAboutItsOwnAxes )
{
    Quaternion turn = Quaternion::FromAxis( cZ, Degree{ 90 } );
    turn.RotateDegrees( cX, 90 );
    EXPECT_PRED2( Near, RotateVector( turn, cX ), cY );
    EXPECT_PRED2( Near, RotateVector( turn, cY ), cZ );
}

TEST( Euler, TurnsAboutTheLastAxisFirst )
{
    const Euler single{ { Degree{ 90 }, Degree{ 0 }, Degree{ 0 } }, { 1, 2, 0 } };
    EXPECT_PRED2( Near, single.ToRotationMatrix() * cX, -cZ );
    const Euler both{ { Degree{ 90 }, Degree{ 90 }, Degree{ 0 } } };
    EXPECT_PRED2( Near, both.ToRotationMatrix() * cX, cY ); // to -Z about Y, then on to Y about X
}

TEST( Quaternion, LooksAlongADirection )
{
    for ( const Vector3& direction : { cX, cZ, -cX, cY, -cY, Vector3( 3, 0, -4 ), Vector3( 1, 2, 3 ) } )
    {
        const Quaternion turn = Quaternion::FromDirection( direction );
        EXPECT_PRED2( SameTurn, turn, turn );
        EXPECT_PRED2( Near, RotateVector( turn, cX ), direction.Normalized() );
        EXPECT_NEAR( RotateVector( turn, cY ).y, 0, 1e-6 );
        EXPECT_GE( RotateVector( turn, cZ ).y, -1e-6 );
    }
    ReportRecorder reports;
    EXPECT_EQ( Quaternion::FromDirection( {} ), Quaternion() );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
}

TEST( Quaternion, SlerpsEvenly )
{
    const Quaternion from;
    const Quaternion to = Quaternion::FromAxis( cZ, Degree{ 100 } );
    const auto about = []( float degrees ) { return Quaternion::FromAxis( cZ, Degree{ degrees } ); };
    EXPECT_PRED2( SameTurn, Quaternion::Slerp( from, to, 0.25f ), about( 25 ) );
    EXPECT_PRED2( SameTurn, Quaternion::Slerp( from, -to, 0.25f ), about( 25 ) );
    EXPECT_PRED2( SameTurn, Quaternion::Slerp( from, -to, 0.25f, false ), about( -65 ) );
    EXPECT_PRED2( SameTurn, Quaternion::Slerp( to, to, 0.5f ), to );
    EXPECT_PRED2( SameTurn, Quaternion::Slerp( to, -to, 0.5f, false ), to );
}
