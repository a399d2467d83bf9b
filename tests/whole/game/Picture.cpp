// What the player sees. No picture is stored: what would be wrong to the eye is looked for.

#include "Session.h"

#include <platform/gpu/Machine.h>
#include <platform/gpu/Presentation.h>

using namespace Vorl;

namespace
{

struct GamePicture : WholeGame
{
    static constexpr int cWidth = 320;
    static constexpr int cHeight = 180;

    GamePicture()
    {
        options.drawsOnOwnThread = false;
        draws = true;
    }

    /// The yard, always at the same moment.
    Win32::Bitmap See( const char* renderSystem )
    {
        options.render.renderSystem = renderSystem;
        Win32::Bitmap picture{ 0, 0 };
        Play(
            [&]( Session& game )
            {
                game.Play();
                game.Wait( Session::cFramesPerSecond );
                Gpu::GetMachine().Finish();
                picture = Gpu::ReadWindow( game.GetWindow().handle );
            } );
        EXPECT_EQ( std::pair( picture.width, picture.height ), std::pair( cWidth, cHeight ) );
        return picture;
    }
};

struct GamePictures : GamePicture
{
};

/// Red, green and blue, from 0 to 255.
std::array<int, 3> Split( std::uint32_t pixel )
{
    return { int( pixel >> 16 & 0xFF ), int( pixel >> 8 & 0xFF ), int( pixel & 0xFF ) };
}

/// The mean colour of some pixels.
std::array<int, 3> GetMean( Win32::Bitmap& picture, int left, int top, int right, int bottom )
{
    std::array<int, 3> sums{};
    for ( int y = top; y < bottom; ++y )
        for ( int x = left; x < right; ++x )
            for ( std::size_t channel = 0; channel < 3; ++channel )
                sums[channel] += Split( picture.At( x, y ) )[channel];
    for ( int& sum : sums )
        sum /= ( right - left ) * ( bottom - top );
    return sums;
}

} // namespace

TEST_P( GamePicture, HasSkyAboveGroundBelowAndThePlayerInTheMiddle )
{
    Win32::Bitmap picture = See( GetParam() );
    // The evening's, which gets bluer with its height.
    const auto horizon = GetMean( picture, 0, cHeight * 3 / 10, cWidth, cHeight * 7 / 20 );
    const auto sky = GetMean( picture, 0, 0, cWidth, cHeight / 8 );
    EXPECT_GT( horizon[0], 1.5 * horizon[2] );
    EXPECT_GT( 2 * sky[2] * horizon[0], 3 * horizon[2] * sky[0] );
    const auto ground = GetMean( picture, 0, cHeight * 7 / 8, cWidth, cHeight );
    EXPECT_GT( ground[1], 1.3 * ground[0] );
    EXPECT_GT( ground[1], 2 * ground[2] );
    const auto reed =
        GetMean( picture, cWidth * 2 / 5 - 2, cHeight * 3 / 5, cWidth * 2 / 5, cHeight * 3 / 4 );
    EXPECT_NEAR( reed[0], reed[1], reed[0] / 6 );
    EXPECT_GT( reed[0], 2 * reed[2] );
}

TEST_P( GamePictures, AreTheSameOnBothRenderSystems )
{
    Win32::Bitmap one = See( "dx11" ), other = See( "dx12" );
    int differing = 0;
    for ( int y = 0; y < cHeight; ++y )
        for ( int x = 0; x < cWidth; ++x )
            for ( std::size_t channel = 0; channel < 3; ++channel )
                differing +=
                    std::abs( Split( one.At( x, y ) )[channel] - Split( other.At( x, y ) )[channel] ) > 2;
    // Smoke and flames move by chance, and the film may be a picture further.
    EXPECT_LT( differing, cWidth * cHeight * 3 / 25 );
}

INSTANTIATE_TEST_SUITE_P( On, GamePicture, testing::Values( "dx11", "dx12" ),
    []( const auto& info ) { return std::string( info.param ); } );
INSTANTIATE_TEST_SUITE_P(, GamePictures, testing::Values( "dx11" ) );
