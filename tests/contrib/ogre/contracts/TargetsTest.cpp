#include "RenderSystems.h"

#include <vorl/application/WindowWin32.h>

using namespace Ogre;

namespace
{

struct Targets : Contract
{
    Win32::RECT GetPlace() const { return Win32::GetHost().windows.at( windowHandle ).outside; }
};

FOR_EACH_RENDER_SYSTEM( Targets );

} // namespace

TEST_P( Targets, ShareTheDepthBuffersThatFitUntilNobodyUsesThem )
{
    const TexturePtr cube = MakeTexture( "cube", TU_RENDERTARGET, 4, TEX_TYPE_CUBE_MAP );
    const auto getDepth = [&]( unsigned face, std::uint16_t pool, bool stencil )
    {
        DrawTarget& side = *backend->getDrawTarget( *cube, face );
        side.setDepthBufferPool( pool );
        side.setStencilWanted( stencil );
        backend->setDepthBufferFor( side );
        return side.getDepthBuffer();
    };
    EXPECT_EQ( getDepth( 0, DrawTarget::cDefaultPool, false ), target->getDepthBuffer() );
    EXPECT_EQ( getDepth( 1, DrawTarget::cNoDepth, false ), nullptr );
    EXPECT_NE( backend->getDrawTarget( *cube, 1 )->getFormatHash(), target->getFormatHash() );
    EXPECT_NE(
        getDepth( 2, DrawTarget::cUnsharedPool, false ), getDepth( 3, DrawTarget::cUnsharedPool, false ) );
    const std::weak_ptr withStencil = getDepth( 0, DrawTarget::cDefaultPool, true );
    EXPECT_EQ( withStencil.lock()->getFormat(), DXGI_FORMAT_D24_UNORM_S8_UINT );
    backend->getDrawTarget( *cube, 0 )->detachDepthBuffer();
    EXPECT_TRUE( withStencil.expired() );
    EXPECT_THROW( backend->getDrawTarget( *cube, 6 ), Exception );
    EXPECT_THROW( backend->getDrawTarget( *map ), Exception );
}

TEST_P( Targets, AMultipleOneCountsUpToItsLastSurfaceAndForgetsThoseThatEnd )
{
    TexturePtr second = MakeTexture( "second", TU_RENDERTARGET );
    const TexturePtr larger = MakeTexture( "larger", TU_RENDERTARGET, 8 );
    MultiDrawTarget& both = *backend->createMultiRenderTarget( "both" );
    both.bindSurface( 1, *GetTarget( picture ) );
    both.bindSurface( 1, *GetTarget( picture ) );
    both.bindSurface( 3, *GetTarget( second ) );
    EXPECT_EQ( std::pair( both.getSurfaces().size(), both.getWidth() ), std::pair( 4ul, 4u ) );
    EXPECT_THROW( both.bindSurface( 8, *GetTarget( picture ) ), InvalidParametersException );
    EXPECT_THROW( both.bindSurface( 0, *GetTarget( larger ) ), InvalidParametersException );
    second.reset();
    EXPECT_EQ( both.getSurfaces().size(), 2u );

    EXPECT_THROW( backend->createMultiRenderTarget( "both" ), AbortReported );
    backend->destroyMultiRenderTarget( "both" );
    EXPECT_THROW( backend->destroyMultiRenderTarget( "both" ), AbortReported );
}

TEST_P( Targets, AWindowIsPlacedOnItsDisplayAndTellsOfItsSize )
{
    Win32::GetHost().monitors.push_back( { L"RIGHT", L"", { 2000, 0, 2200, 100 }, 60, false } );
    card.outputs.push_back( { 1 } );
    backend->setConfigOption( "window_display", "RIG" );
    DrawWindow& window = *OpenWindow( 40, 20, true, true );
    EXPECT_EQ( GetPlace(), ( Win32::RECT{ 2000, 0, 2200, 100 } ) );
    EXPECT_EQ( std::tuple( window.getWidth(), window.isFullScreen(), window.isBorderless() ),
        std::tuple( 200u, false, true ) );

    window.resize( 40, 20, false, false );
    EXPECT_EQ( window.getWidth(), 200u );
    backend->beginFrame();
    Win32::MSG message;
    ASSERT_TRUE( Win32::PeekMessageW( &message ) );
    EXPECT_EQ( message.message, Vorl::WindowWin32::cDisplaySizeMessage );
    EXPECT_EQ(
        Vorl::UniquePtr<Vorl::DisplaySize>( reinterpret_cast<Vorl::DisplaySize*>( message.lParam ) )->width,
        40 );
    ASSERT_TRUE( Win32::PeekMessageW( &message ) );
    EXPECT_EQ( message.message, Vorl::WindowWin32::cPlaceMessage );
    window.placeOnDesktop();
    const Win32::RECT area = Win32::GetHost().windows.at( windowHandle ).GetClientArea();
    EXPECT_EQ( std::pair( area.right - area.left, area.bottom - area.top ), std::pair( 40, 20 ) );
    EXPECT_EQ( GetPlace().left + GetPlace().right, 4200 );
    EXPECT_EQ( window.getDepthBuffer()->getExtent(), window.getExtent() );

    window.setGamma( 2 );
    const std::vector<float>& curve = card.outputs[1].gammaCurve;
    EXPECT_NEAR( curve.at( curve.size() / 4 ), 0.5f, 0.01f );
    EXPECT_EQ( curve.at( curve.size() * 3 / 4 ), 1 );
}
