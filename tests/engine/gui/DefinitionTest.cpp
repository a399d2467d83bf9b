#include <engine/gui/GuiTest.h>

#include <vorl/gui/definition/GuiBarDef.h>
#include <vorl/gui/definition/GuiMovieDef.h>
#include <vorl/gui/definition/GuiWidgetDefs.h>
#include <vorl/serialization/TextSerializer.h>

using GuiDefinitionTest = GuiTest;
using testing::Contains;

/// Every node as "path=value".
static Texts Flatten( const PTree& tree, const std::string& above = "" )
{
    Texts lines;
    for ( const auto& [name, child] : tree )
    {
        lines.push_back( above + name.c_str() + "=" + child.GetValue().c_str() );
        std::ranges::copy( Flatten( child, above + name.c_str() + "/" ), std::back_inserter( lines ) );
    }
    return lines;
}

static Texts Saved( const GuiDef& def )
{
    PTree tree;
    def.Save( tree );
    return Flatten( tree );
}

/// Each value differs from its default, and stands as it is saved.
static const char* const cItems = R"(
    g { type group; width 5; height 6; allow_overflow 0; container_type 2; margin_left 1; margin_bottom 4
        hitbox_visible 0; size_mode 2; visible 0; alignment center; anchor right; color "  0, 51,255"; alpha 0.5
        tooltip { gui_id tips; template t; data_source d; placement_mode TARGET_PATH; fit_to_screen 0 }
        type { type image; material m; AnimationGroups { type { this; } } }
        color { type solid_ring; radius 3; inner_radius 2; material_mode stencil }
        animations { this@fade { 5 { alpha 0.25; mask xa; texture 2 } } } }
    b { type bar; direction up; material_type single; behavior repeat; data "0.5,0.5"
        bindings { visible { model_field f; converter { GuiModelMapConverter { map { on 1 } default 0 } } }
                   alpha { model_field a } } }
    c { type circle_bar; angle 0.100000001
        scripts { OnShow { gui_play_anim "this fade 2 reverse random 0.5" { wait 2 { gui_play_stop "this fade" } }
                           set_visible "..@b 1"; sound_play click; play_movie ..@m } } }
    m { type movie; precache 3; repeat 0; paused 1; mem_stream 1 }
    p { type polyline; points "0.5,1;2,3;"; line_type 3; texture_strech 1 }
    n { type polyline_no_texture; width 2; line_type 1 }
    q { type quad; size_x 2; corner_cut 1; border_color "255,  0,  0"; border_width 2 }
    t { type text_box; translate 0; content Score; max_size_x 200.000000; style { char_height 9; glow_enabled 1 } })";

static const char* const cRootKeys = R"(priority 2; offset_x 3; container_type 1; shortcuts { Cancel back }
    navigation { default_id ok; nodes {
        ok button { default_effects 0; popup_gui_id ask; popup_confirmation_node yes; down a.list }
        a.list scroll_list { default_effects 1; list_type buttons; up ok; navigation { nodes { s slider { min 2 } } } }
        tabs tab { buttons { navigation { nodes { h tab_header { subtab one } } } } subtabs { one subtab } }
        word textbox_edit { pswrd_mode 1; max_char_count 8 } } })";

TEST_F( GuiDefinitionTest, SavingCopyingAndArchivesKeepAllThatWasRead )
{
    const std::string text = MakeFile( cItems, cRootKeys );
    PTree file;
    PTreeReaderKvp( file ).Read( text );
    SharedPtr<GuiDef> def = ReadGuiFile( text );
    const Texts saved = Saved( *def );
    for ( const std::string& line : Flatten( file ) )
        EXPECT_THAT( saved, Contains( line ) );

    EXPECT_EQ( Saved( *def->Clone() ), saved );
    GuiRootGroupDef copy( "test" );
    copy.CopyFrom( *def );
    copy.CopyFrom( copy );
    EXPECT_EQ( Saved( copy ), saved );
    EXPECT_EQ( copy.FindDef( "g.type" )->GetPath(), "g.type" );

    PTree archive;
    ASSERT_TRUE( TextSerializer( archive, TextSerializer::Mode::Writing ).Serialize( "def", def ) );
    SharedPtr<GuiDef> restored;
    ASSERT_TRUE( TextSerializer( archive ).Serialize( "def", restored ) );
    EXPECT_EQ( Saved( *restored ), saved );
    EXPECT_EQ( static_cast<GuiGroupDef&>( *restored ).FindDef( "g.type" )->GetPath(), "g.type" );
}

TEST_F( GuiDefinitionTest, KeysHaveTheirDefaultsAndReadings )
{
    const struct
    {
        const char *keys, *saved, *report = nullptr;
    } cCases[] = { { "type image", "material=gui/default" },
        { "type image; margin 5; margin_left 2", "margin_top=5" },
        { "type image; visible true", "visible=0", "ERROR: failed lexical_cast!" },
        { "type image; size_mode 7", "size_mode=7", "sizeMode <= 3" },
        { "type image; color 255,255", "type=image", "Error in 'a': invalid color format: 255,255" },
        { "type Image; content x", "content=ERROR:invalid def type" },
        { "type bar; direction Up", "direction=right", "false" }, { "type movie", "repeat=1" },
        { "type movie; repeat yes", "repeat=0" }, { "type movie; precache -1", "precache=0" },
        { "type polyline; points 1,2,3", "points=1,2;" }, { "type quad; corner_cut 257", "corner_cut=1" },
        { "type solid_ring; inner_radius 2", "inner_radius=2", "m_radius >= m_innerRadius" },
        { "type text_line; translate 2", "translate=1" },
        { "type text_line; style_name no", "style_name=no",
            "Warning: Text style named 'no' does not exist!" },
        { "type group; animations { x@x { 9 { mask ca } } }", "animations/x/9/mask=ac" } };

    for ( const auto& [keys, saved, report] : cCases )
    {
        const auto def = ReadGuiFile( MakeFile( std::string( "a {" ) + keys + "}" ) );
        EXPECT_THAT( Saved( *def->FindDef( "a" ) ), Contains( std::string( "a/" ) + saved ) ) << keys;
        EXPECT_EQ( reports.TakeAssertions(), report ? Texts{ report } : Texts() ) << keys;
    }
}

TEST_F( GuiDefinitionTest, GraphsHaveTheNodesAndEdgesThatAreSound )
{
    const auto def = ReadGuiFile( MakeFile( "", R"(navigation { nodes { a slider { min 2; right b; left "" }
        b scroll_list { list_type odd; left a } c subgraph; d knob { angle0 -90 } } })" ) );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
    GuiNavGraphDef& graph = def->navigation;
    ASSERT_EQ( graph.nodes.size(), 3u );
    EXPECT_EQ( dynamic_cast<GuiSliderNodeDef&>( *graph.nodes[0] ).default_value, 2 );
    EXPECT_EQ( dynamic_cast<GuiScrollListDef&>( *graph.nodes[1] ).list_type, GuiListType::Custom );
    EXPECT_FALSE( graph.nodes[1]->default_effects );
    EXPECT_THAT( Saved( *def ), Contains( "GUI/navigation/nodes/d/angle0=-90" ) );

    UtfString next;
    EXPECT_FALSE( graph.FindNeighbour( next, "a", GUI_LEFT ) );
    EXPECT_TRUE( graph.FindNeighbour( next, "a", GUI_RIGHT ) && next == "b" );
    graph.edges.Remove( "b" );
    EXPECT_TRUE( graph.edges.right.empty() && graph.edges.left.empty() );

    PTree archive;
    archive.Put( "node.type", "Button" );
    GuiButtonDef node;
    EXPECT_FALSE( TextSerializer( archive ).Serialize( "node", node ) );
    EXPECT_THAT(
        reports.TakeAssertions(), Contains( testing::HasSubstr( "Unsupported gui nav node type: Button" ) ) );
}

TEST_F( GuiDefinitionTest, AChildForgetsTheGroupThatItOutlives )
{
    const SharedPtr<GuiDef> child = ReadGuiFile( MakeFile( "a { type quad }" ) )->children.at( "a" );
    EXPECT_EQ( child->parent, nullptr );
}
