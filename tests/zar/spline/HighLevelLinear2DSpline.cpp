#include <vorl/spline/HighLevelLinear2DSpline.h>

#include <cmath>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/reflection/TypeRegistrar.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/serialization/TextSerializer.h>

using namespace Vorl;
using Math::Vector2;

namespace
{

HighLevelLinear2DSpline MakeSpline( std::initializer_list<Vector2> points )
{
    HighLevelLinear2DSpline spline;
    spline.SetPoints( { points.begin(), points.size() } );
    return spline;
}

constexpr float cNan = std::numeric_limits<float>::quiet_NaN();

} // namespace

TEST( HighLevelLinear2DSpline, FollowsItsPointsFromTheFirstToTheLast )
{
    struct Case
    {
        std::initializer_list<Vector2> points;
        float x;
        Optional<Vector2> expected;
    };

    const std::initializer_list<Vector2> cBent = { { 0, 0 }, { 1, 10 }, { 3, 30 } };
    const Case cCases[] = {
        { cBent, 2, Vector2( 2, 20 ) },
        { cBent, 3, Vector2( 3, 30 ) },
        { cBent, -1, Vector2( 0, 0 ) },
        { cBent, 4, std::nullopt },
        { cBent, cNan, Vector2( 0, 0 ) },
        { { { 2, 5 }, { 4, 9 } }, 3, Vector2( 3, 7 ) },
        { { { -2, 1 }, { 0, 3 } }, -1, Vector2( -1, 2 ) },
        { { { 5, 1 } }, 5, Vector2( 5, 1 ) },
        { { { 5, 1 } }, 6, std::nullopt },
        { { { 5, 1 }, { 5, 2 } }, 4, Vector2( 5, 1 ) },
        { { { 5, 1 }, { 5, 2 } }, 6, std::nullopt },
        { {}, 0, std::nullopt },
    };
    for ( const Case& test : cCases )
        EXPECT_EQ( MakeSpline( test.points ).Evaluate( test.x ), test.expected ) << test.x;
}

TEST( HighLevelLinear2DSpline, KeepsItsPointsWhenGivenNone )
{
    HighLevelLinear2DSpline spline = MakeSpline( { { 0, 0 }, { 2, 1 } } );
    spline.SetPoints( {} );
    EXPECT_EQ( spline.GetLength(), 2 );
    EXPECT_EQ( spline.GetPoints().size(), 2 );
}

TEST( HighLevelLinear2DSpline, IsStoredAsItsPoints )
{
    ReportRecorder reports;
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    HighLevelLinear2DSpline spline = MakeSpline( { { 1, 2 }, { 3, 4 } } );
    PTree tree;
    TextSerializer( tree, TextSerializer::Mode::Writing ).Serialize( "curve", spline );
    ASSERT_TRUE( tree.HasChild( "curve.points" ) );

    HighLevelLinear2DSpline read;
    TextSerializer( tree ).Serialize( "curve", read );
    EXPECT_EQ( read.GetPoints(), spline.GetPoints() );
    EXPECT_EQ( read.Evaluate( 2 ), spline.Evaluate( 2 ) );
}
