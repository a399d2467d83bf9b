#include "RenderSystems.h"

#include <thread>

#include <platform/dxgi/Dxgi.h>

using namespace Ogre;

namespace
{

struct Windows : Contract
{
    void Clear( DrawWindow* window, const ColourValue& colour )
    {
        Submit(
            [&]( RenderContext& context )
            {
                Prepare( context, window );
                context.clearFrameBuffer( FBT_COLOUR | FBT_DEPTH, colour );
                context.render( triangle->operation );
                context.restoreRenderTarget( window );
            } );
    }

    std::uint32_t GetMiddleOfScreen()
    {
        machine.Finish();
        return Win32::GetHost().screen.At( 960, 550 );
    }
};

FOR_EACH_RENDER_SYSTEM( Windows );

} // namespace

TEST_P( Windows, WhatIsClearedIsReadBackAndShown )
{
    DrawWindow* window = OpenWindow( 33, 20 );
    for ( const ColourValue& colour : { ColourValue::Red, ColourValue::Green, ColourValue::Blue } )
    {
        Clear( window, colour );
        std::vector<std::uint32_t> pixels( 33 * 20 );
        window->copyContentsToMemory( PixelBox( 33, 20, 1, PF_A8R8G8B8, pixels.data() ) );
        EXPECT_THAT( pixels, testing::Each( colour.getAsARGB() ) );
        window->swapBuffers( 1 );
        EXPECT_EQ( GetMiddleOfScreen(), colour.getAsARGB() & 0xFFFFFF );
    }
}

TEST_P( Windows, TheyShareTheirDepthWithNoTextureAndHaveAStencil )
{
    const DrawWindow* window = OpenWindow( target->getWidth(), target->getHeight() );
    ASSERT_TRUE( window->getDepthBuffer() );
    EXPECT_NE( window->getDepthBuffer(), target->getDepthBuffer() );
    EXPECT_TRUE( window->getDepthBuffer()->hasStencil() );
}

TEST_P( Windows, AChangeOfTheDesktopsModeIsNoFailure )
{
    DrawWindow* window = OpenWindow( 8, 8 );
    constexpr std::int32_t cModeChanged = 0x087A0007;
    machine.Fail( "Present", cModeChanged );
    window->swapBuffers( 1 );
    window->swapBuffers( 1 );
    EXPECT_EQ( card.presents, 1u );
}

TEST_P( Windows, AHundredSizesLeaveNothingBehind )
{
    DrawWindow* window = OpenWindow( 20, 20 );
    const std::uint64_t before = card.localUsage;
    for ( unsigned width = 120; width >= 20; --width )
    {
        window->setSize( width, 20 );
        backend->beginFrame();
        Clear( window, ColourValue::Red );
        window->swapBuffers( 0 );
    }
    backend->beginFrame();
    backend->beginFrame();
    EXPECT_EQ( card.localUsage, before );
}

TEST_P( Windows, OneWiderThanAPictureCanBeIsStretched )
{
    DrawWindow* window = OpenWindow( 20, 20 );
    window->setSize( 40000, 4 );
    backend->beginFrame();
    Clear( window, ColourValue::Red );
    window->swapBuffers( 0 );
    EXPECT_EQ( std::pair( window->getWidth(), window->getHeight() ), std::pair( 16384u, 4u ) );
}

TEST_P( Windows, AFullScreenWindowGoesOnWithoutTheFocus )
{
    Win32::GetHost().monitors[0].area = { 900, 500, 1000, 600 };
    DrawWindow* window = OpenWindow( 100, 100, true );
    for ( const bool focused : { true, false, false, true } )
    {
        Win32::SetFocus( focused ? windowHandle : nullptr );
        if ( focused )
            window->notifyFocusGained();
        backend->beginFrame();
        Clear( window, focused ? ColourValue::Green : ColourValue::Red );
        window->swapBuffers( 0 );
    }
    EXPECT_GE( card.presents, 3u );
    EXPECT_EQ( card.lastPresentFlags, 0u );
    EXPECT_EQ( GetMiddleOfScreen(), 0x00FF00u );
}

TEST_P( Windows, AnotherThreadChangesSizeModeAndFocusWhileFramesAreDrawn )
{
    DrawWindow* window = OpenWindow( 20, 20 );
    const std::jthread desktop(
        [&]( std::stop_token stop )
        {
            for ( unsigned turn = 0; !stop.stop_requested(); ++turn )
            {
                window->setSize( 10 + turn % 17, 10 + turn % 7 );
                if ( turn % 5 == 0 )
                    window->resize( 30, 20, turn % 3 == 0, turn % 7 == 0 );
                turn % 4 == 0 ? window->notifyFocusLost() : window->notifyFocusGained();
                window->placeOnDesktop();
                std::this_thread::sleep_for( std::chrono::microseconds( 200 ) );
            }
        } );
    for ( unsigned frame = 0; frame < 300; ++frame )
    {
        backend->beginFrame();
        Clear( window, ColourValue::Green );
        std::vector<std::uint32_t> pixels( window->getWidth() * window->getHeight() );
        if ( frame % 50 == 0 )
        {
            window->copyContentsToMemory(
                PixelBox( window->getWidth(), window->getHeight(), 1, PF_A8R8G8B8, pixels.data() ) );
            EXPECT_THAT( pixels, testing::Each( 0xFF00FF00 ) );
        }
        window->swapBuffers( 0 );
    }
}

TEST_P( Windows, ACardWithoutOutputsStillHasOne )
{
    card.outputs.clear();
    DrawWindow* window = OpenWindow( 30, 30 );
    window->setGamma( 2 );
    Clear( window, ColourValue::Blue );
    window->swapBuffers( 1 );
    EXPECT_EQ( GetMiddleOfScreen(), 0x0000FFu );
}
