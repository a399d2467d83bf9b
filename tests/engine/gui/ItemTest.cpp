#include <engine/gui/GuiTest.h>

#include <vorl/gui/definition/GuiShapeDefs.h>
#include <vorl/gui/item/GuiMovie.h>

using GuiItemTest = GuiTest;

TEST_F( GuiItemTest, ItemsLieWhereTheirKeysSay )
{
    // Pictures are 40 x 20.
    const std::pair<const char*, Box> cCases[] = { { "type image; offset_x 5", { 5, 0, 45, 20 } },
        { "type image; anchor center; alignment center; rotation_angle 90", { 630, 340, 650, 380 } },
        { "type image; anchor bottom_right; alignment bottom_right; margin 10; scale_x 2",
            { 1190, 690, 1270, 710 } },
        { "type image; size_mode 1", { 0, 0, 1280, 20 } },
        { "type bar; data 0.25; direction left", { 30, 0, 40, 20 } },
        { "type bar; data 0.5,3; direction down", { 0, 0, 40, 20 } },
        { "type bar; data 0.5; direction up", { 0, 10, 40, 20 } },
        { "type circle_bar; angle 90", { 20, 0, 40, 10 } }, { "type solid_ring; radius 8", { 0, 0, 16, 16 } },
        { "type quad; size_x 30; size_y 10; corner_radius 99; border_width 2", { 0, 0, 30, 10 } },
        { "type polyline_no_texture; points \"0,10;20,10;20,30\"; width 4", { 0, 8, 22, 30 } },
        { "type polyline; points \"0,10;80,10\"; width 2", { 0, 9, 80, 11 } } };
    for ( const auto& [keys, box] : cCases )
    {
        const GuiItem* item = Open( std::string( "a {" ) + keys + "}" ).FindChild( "a" );
        Frame();
        EXPECT_EQ( GetDrawnBox( item ), box ) << keys;
    }
}

TEST_F( GuiItemTest, GroupsWithoutASizeAreAsLargeAsTheirChildrenNeed )
{
    const std::pair<const char*, Vector2> cCases[] = { { "anchor center; alignment center", { 200, 40 } },
        { "anchor bottom_right; alignment bottom_right", { 200, 40 } }, { "anchor center", { 200, 40 } },
        { "anchor right; alignment left; offset_x -150", { 200, 40 } },
        { "anchor center; alignment center; offset_x 90", { 220, 40 } }, { "offset_x 190", { 230, 40 } },
        { "offset_x -10", { 210, 40 } } };
    for ( const auto& [keys, size] : cCases )
    {
        const auto* group =
            Open( std::string( "g { type group; a { type quad; size_x 200; size_y 40 } b { type image;" ) +
                  keys + "} }" )
                .Find<GuiGroup>( "g" );
        Frame();
        EXPECT_EQ( group->GetSize(), size ) << keys;
    }
}

TEST_F( GuiItemTest, TextIsSharpAtAnyScaleOfItsGroups )
{
    gui.SetViewSize( { 1920, 1080 } );
    GuiRootGroup& screen = Open( "g { type group; scale_x 2; scale_y 2; offset_x 3.3; offset_y 3.3;"
                                 "t { type text_line; content MW } }",
        "full_screen 1" );
    for ( const float scale : { 2.0f, 1.0f } )
    {
        screen.FindChild( "g" )->SetScale( Vector2( scale ) );
        Frame();
        const std::vector<GuiVertex> corners = GetCorners( screen.FindItemByPath( "g.t" ) );
        const Vector2 texels = ( corners.at( 2 ).uv - corners.at( 0 ).uv ) * GlyphPage::cSize;
        const Vector2 start = corners.at( 0 ).position, size = corners.at( 2 ).position - start;
        EXPECT_NEAR( ( size - texels ).Length(), 0, 0.01 );
        EXPECT_EQ( start, Vector2( std::round( start.x ), std::round( start.y ) ) );
        EXPECT_EQ( GetRuns( screen.FindItemByPath( "g.t" ) ).at( 0 ).scale, 1.5f * scale );
    }
}

TEST_F( GuiItemTest, StacksFollowTheirChildrenAndPosesRememberAFrame )
{
    GuiScene& scene = gui.GetScene();
    auto* row = Open( "row { type group; container_type 1; anchor right; alignment right;"
                      "a { type image } b { type image } c { type image; z_order -1 } }" )
                    .Find<GuiGroup>( "row" );
    GuiItem* b = row->FindChild( "b" );
    const auto getX = [&]( int set ) { return scene.GetPose( b->GetPoseIndex( set ) ).rows[0].z; };
    EXPECT_EQ( row->GetChildren().front(), b );
    EXPECT_EQ( b->GetPoseIndex( 1 - scene.GetPoseSet() ), -1 );
    Frame();
    EXPECT_EQ( GetDrawnBox( row->FindChild( "c" ) ), ( Box{ 1160, 350, 1200, 370 } ) );

    row->RemoveChild( *row->FindChild( "a" ) );
    Frame();
    EXPECT_EQ( row->GetSize(), Vector2( 80, 20 ) );
    EXPECT_EQ( getX( scene.GetPoseSet() ), 40 );
    EXPECT_EQ( getX( 1 - scene.GetPoseSet() ), 80 );
    Frame();
    EXPECT_EQ( getX( 0 ), getX( 1 ) );
}

TEST_F( GuiItemTest, HitsNeedAShownShapeThatIsNotClipped )
{
    GuiRootGroup& screen =
        Open( "g { type group; width 30; height 30; allow_overflow 0; offset_x 100; scale_x 2;"
              "a { type image } off { type image; hitbox_visible 0 } }"
              "ring { type solid_ring; radius 10; inner_radius 5 }" );
    const GuiViewData& view = gui.GetScene().GetViewData();
    const GuiItem* a = screen.FindItemByPath( "g.a" );
    Vector2 local;
    EXPECT_TRUE( a->HitTestLocal( At( 120, 5 ), local, view ) );
    EXPECT_NEAR( local.x, 10, 0.01 );
    EXPECT_FALSE( a->HitTest( At( 170, 5 ), view ) );
    EXPECT_TRUE( a->ContainsPoint( At( 170, 5 ), view ) );
    EXPECT_FALSE( screen.FindItemByPath( "g.off" )->HitTest( At( 120, 5 ), view ) );
    EXPECT_FALSE( screen.FindChild( "ring" )->HitTest( At( 10, 10 ), view ) );
    EXPECT_TRUE( screen.FindChild( "ring" )->HitTest( At( 2, 10 ), view ) );
    screen.FindChild( "g" )->SetVisible( false );
    EXPECT_FALSE( a->HitTest( At( 120, 5 ), view ) );
}

TEST_F( GuiItemTest, PatchedListsEqualFreshOnesAndHeldOnesNeverChange )
{
    GuiRootGroup& screen =
        Open( "g { type group; a { type image } t { type text_line; content 00 } } b { type image }" );
    GuiItem* items[] = { screen.FindChild( "g" ), screen.FindItemByPath( "g.a" ), screen.FindChild( "b" ) };
    std::vector<std::pair<SharedPtr<const GuiDrawList>, GuiDrawList>> held;
    for ( int frame = 1; frame < 60; ++frame )
    {
        GuiItem& item = *items[frame % 3];
        item.SetOffset( { float( frame ), 0 } );
        item.SetAnimated( { .offset = { 0, float( frame ) }, .alpha = -0.01f * float( frame ) } );
        screen.Find<GuiTextLine>( "g.t" )->SetText( frame % 4 ? "10" : "01" );
        const auto list = Frame();
        held.emplace_back( list, *list );
        for ( const auto& [kept, copy] : held )
            ASSERT_TRUE( kept->vertices == copy.vertices );
        while ( held.size() > std::size_t( frame % 5 ) )
            held.erase( held.begin() );
        if ( frame % 7 == 0 )
        {
            gui.GetScene().Invalidate();
            ASSERT_TRUE( Frame()->vertices == list->vertices ) << frame;
        }
    }
    EXPECT_NEAR( GetCorners( items[2] ).at( 0 ).color.a, 0.41, 1e-5 );
}

TEST_F( GuiItemTest, WhatACallbackClosesGoesAtTheEndOfTheUpdate )
{
    GuiRootGroup& screen = Open( "a { type image } b { type image }" );
    GuiRootGroup& below = Open( "a { type image }", "priority -1" );
    EXPECT_EQ( Frame()->runs.front().item, below.FindChild( "a" )->GetSerial() );
    const auto weak = screen.FindChild( "a" )->GetWeak();
    screen.FindChild( "a" )->GetCallbacks().Add(
        [&]( GuiItem& item, float )
        {
            screen.RemoveChild( item );
            EXPECT_TRUE( screen.AddChild( GuiQuadDef( "a" ) ) );
            gui.CloseScreen( "test" );
            EXPECT_FALSE( weak.expired() || item.IsVisible() );
        } );
    screen.FindChild( "b" )->GetCallbacks().Add( []( GuiItem&, float ) { ADD_FAILURE(); } );
    EXPECT_EQ( Frame()->runs.size(), 1u );
    EXPECT_TRUE( weak.expired() );
}

TEST_F( GuiItemTest, ConvertersDriveKeys )
{
    GuiModelCustomConverter::Register(
        "half", []( const ValueVariant& v ) { return GuiValueToNumber( v ) / 2; } );
    auto* text = Open( R"(t { type text_line; bindings {
        visible { model_field mode; converter { GuiModelCompareConverter { value 1 } } }
        alpha { model_field mode; converter { GuiModelCustomConverter { name half } } }
        content { model_field mode; converter { GuiModelMapConverter { map { 1 easy } default other } } } } })" )
                     .Find<GuiTextLine>( "t" );
    model->Set( "mode", 1 );
    Frame();
    EXPECT_EQ( text->GetShownText(), "easy" );
    EXPECT_EQ( GetCorners( text ).at( 0 ).color.a, 0.5f );
    model->Set( "mode", 2 );
    EXPECT_TRUE( Frame()->runs.empty() );
    EXPECT_EQ( text->GetShownText(), "other" );
}

TEST_F( GuiItemTest, AFieldThatBeginsAsZeroIsShown )
{
    model->Set( "gold", 0 );
    GuiRootGroup& screen =
        Open( "t { type text_line; content none; bindings { content { model_field gold } } }"
              "a { type image; bindings { visible { model_field gold } } }" );
    Frame();
    EXPECT_EQ( screen.Find<GuiTextLine>( "t" )->GetShownText(), "0" );
    EXPECT_FALSE( screen.FindChild( "a" )->IsShownInTree() );
}

TEST_F( GuiItemTest, PicturesAndFilmsComeFromTheProgram )
{
    struct Clip : GuiClip
    {
        void Play() override { isDone = false; }

        void Pause() override { isDone = true; }

        bool Repeats() const override { return false; }

        bool IsDone() const override { return isDone; }

        bool isDone = true;
    };

    gui.GetMedia().openClip = []( const GuiMovieDef& def )
    { return def.material == "film" ? MakeUnique<Clip>() : nullptr; };
    GuiRootGroup& screen = Open( "a { type image } b { type image; material missing; error_material missing }"
                                 "good { type movie; material film } bad { type movie; material missing }" );
    screen.FindChild( "a" )->SetImageIndex( 7 );
    Frame();
    EXPECT_EQ( GetRuns( screen.FindChild( "a" ) ).at( 0 ).frame, 2 );
    EXPECT_TRUE( GetRuns( screen.FindChild( "b" ) ).empty() );
    for ( const char* name : { "good", "bad" } )
        screen.Find<GuiMovie>( name )->Play();
    EXPECT_FALSE( screen.Find<GuiMovie>( "good" )->IsDone() );
    EXPECT_TRUE( screen.Find<GuiMovie>( "bad" )->IsDone() );
}

TEST_F( GuiItemTest, TooltipsOpenLateAndStayInTheView )
{
    Write( "tips.gui",
        MakeFile( "tip { type group; offset_x 500; anchor center; alignment center; back { type image } }"
                  "other { type image }" ) );
    GuiScene& scene = gui.GetScene();
    GuiItem* item = Open( "a { type image; tooltip { gui_id tips; template tip; data_source hints;"
                          "placement_mode MOUSE_CURSOR_DYNAMIC } }" )
                        .FindChild( "a" );
    item->GetTooltip()->callback = []( GuiModel& shown ) { shown.Set( "hint", 1 ); };
    scene.SetPointer( At( 100, 100 ) );
    scene.SetSelectedItem( item );
    EXPECT_EQ( Frame( 0.4f )->runs.size(), 1u );
    ASSERT_EQ( Frame( 0.2f )->runs.size(), 2u );
    EXPECT_TRUE( gui.GetModel( "hints" )->Find( "hint" ) );
    const GuiItem* back = scene.GetTooltipScreen()->FindItemByPath( "tip.back" );
    EXPECT_EQ( GetDrawnBox( back ), ( Box{ 100, 100, 140, 120 } ) );
    scene.SetPointer( At( 1270, 100 ) );
    Frame();
    EXPECT_EQ( GetDrawnBox( back ), ( Box{ 1240, 100, 1280, 120 } ) );
    item->SetVisible( false );
    EXPECT_TRUE( Frame()->runs.empty() );
}

TEST_F( GuiItemTest, ADisplayIsScaledWithTheViewAndKeepsToItsEdges )
{
    GuiRootGroup& screen =
        Open( "a { type image; anchor bottom_right; alignment bottom_right }", "full_screen 1; size_mode 3" );
    for ( const Vector2 size : { Vector2(), Vector2( 3000, 1440 ) } )
    {
        gui.SetViewSize( size );
        Frame();
        EXPECT_TRUE( std::isfinite( screen.GetSize().x ) );
    }
    EXPECT_EQ( GetDrawnBox( screen.FindChild( "a" ) ), ( Box{ 2920, 1400, 3000, 1440 } ) );
}

TEST_F( GuiItemTest, TheTextOfATooltipIsSharpInALargeView )
{
    Write( "words.gui", MakeFile( "tip { type text_line; content M }" ) );
    gui.SetViewSize( { 3840, 2160 } );
    gui.GetScene().SetSelectedItem(
        Open( "a { type image; tooltip { gui_id words; template tip } }", "full_screen 1" )
            .FindChild( "a" ) );
    Frame( 1 );
    const GuiRootGroup* tooltip = gui.GetScene().GetTooltipScreen();
    ASSERT_TRUE( tooltip );
    ASSERT_EQ( tooltip->GetScale().y, 3 );
    const std::vector<GuiVertex> corners = GetCorners( tooltip->FindChild( "tip" ) );
    const Vector2 pixels = corners.at( 2 ).position - corners.at( 0 ).position;
    const Vector2 texels = ( corners.at( 2 ).uv - corners.at( 0 ).uv ) * GlyphPage::cSize;
    EXPECT_NEAR( pixels.Length(), texels.Length(), 0.1f );
    gui.SetViewSize( { 1280, 720 } );
    Frame();
    EXPECT_EQ( tooltip->GetScale().y, 1 );
}
