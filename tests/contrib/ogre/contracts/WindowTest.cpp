#include "RenderSystems.h"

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

TEST_P( Windows, AHundredSizesLeaveNothingBehind )
{
    DrawWindow* window = OpenWindow( 20, 20 );
    const std::uint64_t before = card.localUsage;
    for ( unsigned width = 120; width >= 20; --width )
    {
        backend->beginFrame();
        window->setSize( width, 20 );
        Clear( window, ColourValue::Red );
        window->swapBuffers( 0 );
    }
    backend->beginFrame();
    backend->beginFrame();
    EXPECT_EQ( card.localUsage, before );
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
        Clear( window, focused ? ColourValue::Green : ColourValue::Red );
        window->swapBuffers( 0 );
    }
    EXPECT_GE( card.presents, 3u );
    EXPECT_EQ( card.lastPresentFlags, 0u );
    EXPECT_EQ( GetMiddleOfScreen(), 0x00FF00u );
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
