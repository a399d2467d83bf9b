#include <cmath>

#include <gtest/gtest.h>

#include <vorl/math/Ease.h>

using namespace Vorl;
using namespace Vorl::Math;

/// The whole table at a quarter, the middle and three quarters, worked out in double precision.
TEST( Ease, FollowsEveryCurve )
{
    struct Case
    {
        double quarter, half, threeQuarters;
    };

    constexpr Case cCurves[] = {
        { 0.25, 0.5, 0.75 },                   // Linear
        { 0.3826834, 0.7071068, 0.9238795 },   // EaseInSine
        { 0.0761205, 0.2928932, 0.6173166 },   // EaseOutSine
        { 0.1464466, 0.5, 0.8535534 },         // EaseInOutSine
        { 0.0625, 0.25, 0.5625 },              // EaseInQuad
        { 0.4375, 0.75, 0.9375 },              // EaseOutQuad
        { 0.125, 0.5, 0.875 },                 // EaseInOutQuad
        { 0.015625, 0.125, 0.421875 },         // EaseInCubic
        { 0.578125, 0.875, 0.984375 },         // EaseOutCubic
        { 0.0625, 0.5, 0.9375 },               // EaseInOutCubic
        { 0.0039062, 0.0625, 0.3164062 },      // EaseInQuart
        { 0.6835938, 0.9375, 0.9960938 },      // EaseOutQuart
        { 0.03125, 0.5, 0.96875 },             // EaseInOutQuart
        { 0.0009766, 0.03125, 0.2373047 },     // EaseInQuint
        { 0.7626953, 0.96875, 0.9990234 },     // EaseOutQuint
        { 0.015625, 0.5, 0.984375 },           // EaseInOutQuint
        { 0.0117647, 0.0588235, 0.2470588 },   // EaseInExpo
        { 0.75, 0.9375, 0.984375 },            // EaseOutExpo
        { 0.0294118, 0.5, 0.96875 },           // EaseInOutExpo
        { 0.1339746, 0.2928932, 0.5 },         // EaseInCirc
        { 0.5, 0.7071068, 0.8660254 },         // EaseOutCirc
        { 0.1464466, 0.5, 0.8535534 },         // EaseInOutCirc
        { -0.0641366, -0.0876975, 0.1825903 }, // EaseInBack
        { 0.8174097, 1.0876975, 1.0641366 },   // EaseOutBack
        { -0.09375, 0.5, 1.0996818 },          // EaseInOutBack
        { -0.0014949, 0.0441942, -0.2923213 }, // EaseInElastic
        { 1.2923213, 0.9558058, 1.0014949 },   // EaseOutElastic
        { 0.0220971, 0.5, 0.9779029 },         // EaseInOutElastic
        { 0.0169124, 0.0883883, 0.3266407 },   // EaseInBounce
        { 0.6733593, 0.9116117, 0.9830876 },   // EaseOutBounce
        { 0.0883883, 0.5, 0.9116117 },         // EaseInOutBounce
    };
    static_assert( std::size( cCurves ) == unsigned( Interpolation::EaseInOutBounce ) + 1 );
    for ( unsigned i = 0; i < std::size( cCurves ); ++i )
    {
        const auto curve = Interpolation( i );
        EXPECT_NEAR( Ease( 0.25f, curve ), cCurves[i].quarter, 2e-6 ) << i;
        EXPECT_NEAR( Ease( 0.5f, curve ), cCurves[i].half, 2e-6 ) << i;
        EXPECT_NEAR( Ease( 0.75f, curve ), cCurves[i].threeQuarters, 2e-6 ) << i;
        EXPECT_EQ( Ease( 0, curve ), 0 ) << i;
        const double end = curve == Interpolation::EaseOutExpo     ? 1 - 1.0 / 256
                           : curve == Interpolation::EaseInOutExpo ? 1 - 1.0 / 512
                                                                   : 1;
        EXPECT_NEAR( Ease( 1, curve ), end, 2e-6 ) << i;
        EXPECT_NEAR( Ease( -1e-7f, curve ), 0, 2e-6 ) << i;
        EXPECT_NEAR( Ease( 1.0000001f, curve ), end, 1e-3 ) << i;
    }
    EXPECT_EQ( Ease( 0.3f, Interpolation( 31 ) ), 0.3f );
}
