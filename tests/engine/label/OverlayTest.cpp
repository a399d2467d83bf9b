#include <engine/drawing/DrawingRig.h>

#include <engine/drawing/TestMaterials.h>
#include <platform/video/TestVideo.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/gui/definition/GuiTextStyleDef.h>
#include <vorl/gui/text/GlyphAtlas.h>
#include <vorl/label/GuiOverlay.h>
#include <vorl/label/GuiPrograms.h>
#include <vorl/material/Material.h>
#include <vorl/ogre/ImageCodecs.h>
#include <vorl/video/VideoTextureManager.h>

using namespace Vorl;
using Math::Vector2;
using testing::ElementsAre;
using Kind = GuiDrawRun::Kind;

namespace
{

/// A TGA file of one grey pixel.
std::string MakePixel( char grey )
{
    return { 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 24, 0, grey, grey, grey };
}

SharedPtr<GlyphPage> MakePage( std::uint8_t coverage )
{
    const auto page = MakeShared<GlyphPage>();
    page->pixels.resize( GlyphPage::cSize * GlyphPage::cSize, coverage );
    return page;
}

/// A window of 200 by 100 pixels, and a list for a view of half that size.
struct Overlays
    : testing::TestWithParam<const char*>
    , DrawingRig
{
    Overlays()
    {
        Write( "test.hlsl", cTestPrograms );
        Write( "test.material", cTestMaterials );
        Write( "one.tga", MakePixel( 1 ) );
        Write( "two.tga", MakePixel( 2 ) );
        Write( "film.ogv", TestVideo().Encode() );
        Write( "gui.material", R"(
            material coin { technique { pass { texture_unit {
                anim_texture one.tga two.tga 0
            } } } }
            material red { technique { pass {
                diffuse 1 0 0
            } } }
            material film { technique { pass { texture_unit { texture_source ogg_video {
                filename film.ogv
            } } } } } )" );
        std::filesystem::copy( SAMPLES "/gui", folder / "gui" );
        ImageCodecs::Load();
        Start( GetParam() );
        window = OpenWindow( 200, 100 );
        overlay.emplace( *renderer, *window );
    }

    /// A triangle whose first x is the number of its run.
    void Add( GuiDrawRun run )
    {
        run.firstIndex = std::uint32_t( list.indices.size() );
        run.indexCount = 3;
        if ( run.clip == Math::Aabb2() )
            run.clip = { {}, list.viewSize };
        for ( const Vector2 corner : { Vector2( 0, 0 ), Vector2( 1, 0 ), Vector2( 0, 1 ) } )
        {
            list.indices.push_back( std::uint32_t( list.vertices.size() ) );
            list.vertices.push_back(
                { corner + Vector2( float( list.runs.size() ), 0 ), corner, Color::White } );
        }
        list.runs.push_back( std::move( run ) );
    }

    std::vector<Gpu::Work> Show()
    {
        overlay->Show( MakeShared<GuiDrawList>( list ) );
        return DrawFrame();
    }

    static int GetTexel( const Gpu::Work& draw ) { return int( draw.Get( "picture" ).bytes.at( 0 ) ); }

    static GuiLayer GetLayer( const Gpu::Work& draw )
    {
        return draw.Get( "Layer", Gpu::Stage::Vertex ).As<GuiLayer>().at( 0 );
    }

    Ogre::DrawWindow* window;
    std::optional<GuiOverlay> overlay;
    GuiDrawList list{ .viewSize = { 100, 50 } };
};

INSTANTIATE_TEST_SUITE_P( RenderSystems, Overlays, testing::Values( "dx11", "dx12" ) );

} // namespace

TEST_P( Overlays, EachRunGetsItsPictureAndClipAndEqualNeighboursShareADraw )
{
    Add( { .kind = Kind::Shape } );
    Add( { .kind = Kind::Line, .material = "gui/no_texture" } );
    Add( { .frame = 1, .material = "coin" } );
    Add( { .material = "coin", .clip = { { 10, -5 }, { 20, 500 } } } );
    Add( { .material = "coin", .clip = { { 300, 0 }, { 400, 10 } } } );
    Add( { .repeats = true, .material = "two" } );
    Add( { .material = "red" } );
    Add( { .material = "missing" } );
    for ( int frame = 0; frame < 4; ++frame )
    {
        const auto work = Show();
        ASSERT_EQ( work.size(), 6u );
        EXPECT_THAT( work[0].indices, ElementsAre( 0, 1, 2, 3, 4, 5 ) );
        EXPECT_THAT( work[0].vertexBuffers.at( 0 ).As<GuiVertex>(),
            testing::ElementsAreArray( list.vertices.data(), 6 ) );
        EXPECT_EQ( GetLayer( work[0] ).viewSize, list.viewSize );
        EXPECT_EQ( GetTexel( work[1] ), 2 );
        EXPECT_EQ( GetTexel( work[2] ), 1 );
        const auto [left, top, right, bottom] = work[2].scissor;
        EXPECT_THAT( ( std::array{ left, top, right, bottom } ), ElementsAre( 20, 0, 40, 100 ) );
        EXPECT_THAT( work[3].indices, ElementsAre( 15, 16, 17 ) );
        EXPECT_EQ( GetTexel( work[3] ), 2 );
        EXPECT_EQ( work[3].scissor.right, 200 );
        EXPECT_NE( work[3].Get( "pictureSampler" ).descriptor.sampler.addressing,
            work[2].Get( "pictureSampler" ).descriptor.sampler.addressing );
        EXPECT_EQ( GetLayer( work[4] ).tint, Color::Red );
        EXPECT_EQ( work[5].Get( "picture" ).resource, "materials/textures/error.dds" );
    }
    list.viewSize = {};
    EXPECT_TRUE( Show().empty() );
}

TEST_P( Overlays, ComeAfterTheViewsAndShowTheirWindowOnceAlsoWithoutAny )
{
    const auto getScreen = [&]
    {
        machine.Finish();
        return Win32::GetHost().screen.At( 1050, 580 ); // beside the cube
    };
    Add( { .kind = Kind::Shape } );
    overlay->Show( MakeShared<GuiDrawList>( list ) );
    driver->DrawFrame( cStep ); // the world has not run yet
    EXPECT_EQ( recorder->Take().size(), 1u );
    EXPECT_EQ( card.presents, 1u );

    Spawn( MakeCube( "plain" ) );
    for ( unsigned round = 0; round < 3; ++round )
    {
        renderer->SetView( "main", { .target = window, .clearColour = Ogre::ColourValue::Green } );
        const auto work = DrawFrame();
        ASSERT_EQ( work.size(), 2u );
        EXPECT_THAT( work[1].events, ElementsAre( "overlays" ) );
        EXPECT_EQ( work[1].targets.at( 0 ).resource, work[0].targets.at( 0 ).resource );
        EXPECT_EQ( getScreen(), 0x00FF00u );

        renderer->RemoveView( "main" );
        EXPECT_EQ( DrawFrame().size(), 1u );
        EXPECT_EQ( getScreen(), 0u );
        EXPECT_EQ( card.presents, 3 + 2 * round );
    }
    overlay.reset();
    EXPECT_TRUE( DrawFrame().empty() );
    EXPECT_EQ( card.presents, 7u );
}

TEST_P( Overlays, TextHasItsPageAndItsEffectsBehindIt )
{
    const auto style = MakeShared<GuiTextStyleDef>();
    style->shadow_enabled = style->stroke_enabled = style->gradient_enabled = true;
    style->shadow_distance = 3;
    style->stroke_size = 2;
    style->gradient_start = { 1, 0, 0 };
    style->gradient_end = { 0, 0, 1 };
    Add( { .kind = Kind::Text, .page = MakePage( 7 ), .style = style } );
    list.vertices[0].color = { 0.5f, 0.5f, 0.5f, 1 };
    auto work = Show();
    ASSERT_EQ( work.size(), 3u );
    EXPECT_EQ( GetLayer( work[0] ).offset, Vector2( 3, 0 ) );
    EXPECT_EQ( GetLayer( work[1] ).radius, 2 );
    EXPECT_EQ( work[1].draw.instances, 8u );
    EXPECT_EQ( GetLayer( work[2] ).isEffect, 0 );
    const auto vertices = work[2].vertexBuffers.at( 0 ).As<GuiVertex>();
    EXPECT_EQ( vertices.at( 0 ).color, ( Color{ 0.5f, 0, 0, 1 } ) );
    EXPECT_EQ( vertices.at( 1 ).color, Color::Red );
    EXPECT_EQ( vertices.at( 2 ).color, Color::Blue );
    EXPECT_EQ( GetTexel( work[2] ), 7 );

    // Pages that have gained glyphs take the place of the old ones, on the card too.
    const auto fieldStyle = MakeShared<GuiTextStyleDef>();
    fieldStyle->font = "arialdf";
    list.runs[0].style = fieldStyle;
    const std::uint64_t before = card.localUsage;
    for ( std::uint8_t coverage = 0; coverage < 20; ++coverage )
    {
        list.runs[0].page = MakePage( coverage );
        EXPECT_EQ( GetTexel( Show().at( 0 ) ), coverage );
    }
    EXPECT_LT( card.localUsage, before + 10 * GlyphPage::cSize * GlyphPage::cSize );
}

TEST_P( Overlays, AFilmShowsItsNewestFrame )
{
    Ogre::VideoTextureManager videos( 1, &vfs );
    const auto material = ResourceManager::Instance()->Load<Material>( "film" );
    videos.createClip( "film", false )->play();
    Add( { .material = "film" } );
    Add( { .material = "coin" } );
    std::set<int> lumas;
    for ( int frame = 0; frame < 5; ++frame )
    {
        const auto work = Show();
        ASSERT_EQ( work.size(), 2u );
        EXPECT_NE( work[0].pipeline, work[1].pipeline );
        lumas.insert( GetTexel( work[0] ) );
        videos.waitUntilIdle();
    }
    EXPECT_GE( lumas.size(), 3u );
}

TEST_P( Overlays, AnEditedPictureIsShown )
{
    Add( { .material = "one" } );
    EXPECT_EQ( GetTexel( Show().at( 0 ) ), 1 );
    Write( "one.tga", MakePixel( 9 ) );
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds( 10 );
    while ( GetTexel( Show().at( 0 ) ) != 9 && std::chrono::steady_clock::now() < end )
        std::this_thread::sleep_for( std::chrono::milliseconds( 10 ) );
    EXPECT_EQ( GetTexel( Show().at( 0 ) ), 9 );
}

TEST_P( Overlays, TheDriversThreadDrawsAMenuWhileItChanges )
{
    GuiManager gui;
    gui.SetViewSize( { 1280, 720 } );
    const auto model = gui.GetModel( "player" );
    ASSERT_TRUE( gui.OpenScreen( "menu", model ) );
    driver->StartThread();
    std::set<std::string> pictures;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds( 20 );
    for ( int gold = 0; ( gold < 20 || pictures.size() < 3 ) && std::chrono::steady_clock::now() < end;
          ++gold )
    {
        model->Set( "gold", gold );
        gui.Update( cStep );
        overlay->Show( gui.GetDrawList() );
        std::this_thread::sleep_for( std::chrono::milliseconds( 5 ) );
        for ( const Gpu::Work& draw : recorder->Take() )
            for ( const Gpu::Bound& bound : draw.bindings )
                if ( bound.variable == "picture" )
                    pictures.insert( bound.resource );
    }
    overlay.reset();
    driver.reset();
    EXPECT_THAT( pictures, ElementsAre( "gui/bar.png", "gui/glyphs", "gui/logo.png" ) );
}
