#pragma once

#include <engine/gui/GuiInputTest.h>

#include <vorl/gui/navigation/GuiScrollList.h>
#include <vorl/gui/navigation/GuiTab.h>

/// Lists, sliders and tabs with entries at known places.
struct GuiWidgets : GuiInputTest
{
    /// At 400, 0 and at 400, 50 of their widget.
    static std::string ScrollButtons()
    {
        return Widget( "scroll_button_1", 400, 0 ) + Widget( "scroll_button_2", 400, 50 );
    }

    static std::string ScrollNodes( const std::string& id )
    {
        return id + ".scroll_button_1 button;" + id + ".scroll_button_2 button;";
    }

    /// A window of 100 x 100 with a bar at x 200 to 220.
    static std::string List( const std::string& entries )
    {
        return Widget( "l", 0, 0,
            "mask { type group; width 100; height 100; allow_overflow 0; content_group { type group; " +
                entries + "} } vertical_scroll_bar { type group; offset_x 200; width 20; height 100; " +
                Quad( "bar", 20, 20 ) + "}" + ScrollButtons(),
            500, 100 );
    }

    /// Entries "0" to "3" that fill the window each.
    static std::string Entries( bool horizontal = false )
    {
        std::string items;
        for ( int i = 0; i < 4; ++i )
            items += Widget( std::to_string( i ), horizontal * i * 100, !horizontal * i * 100, "", 100, 100 );
        return items;
    }

    static std::string EntryGraph()
    {
        return Graph(
            "0 button { down 1; right 1 } 1 button { down 2; right 2; up 0; left 0 }"
            "2 button { down 3; right 3; up 1; left 1 } 3 button { up 2; left 2; down out } out exit" );
    }

    GuiScrollList& OpenList( const std::string& keys, bool horizontal = false )
    {
        return *OpenGraph( List( Entries( horizontal ) ) + Widget( "z", 0, 600 ),
            "l scroll_list { down z; " + keys + ";" + EntryGraph() + "} z button { up l }" +
                ScrollNodes( "l" ) )
                    .Find<GuiScrollList>( "l" );
    }

    /// Its bar is a picture that is scaled to 100 x 100.
    static std::string Slider( const std::string& barKeys = "", const std::string& more = "" )
    {
        return Widget(
            "s", 0, 0, "bar { type bar; scale_x 2.5; scale_y 5; " + barKeys + "}" + more, 100, 100 );
    }

    /// Headers at y 300; the first page has what is given, the others a button each.
    static std::string Tab( const std::string& page )
    {
        std::string headers;
        for ( int i = 0; i < 3; ++i )
            headers += Widget(
                "h" + std::to_string( i ), i * 100, 300, Quad( "active" ) + Quad( "active_selected" ) );
        return Widget( "t", 0, 0,
            "buttons { type group; " + headers + "} subtabs { type group; p0 { type group; " + page +
                "} p1 { type group; " + Widget( "b", 0, 0 ) + "} p2 { type group; " + Widget( "c", 0, 0 ) +
                "} }" + Widget( "scroll_button_1", 800, 0 ) + Widget( "scroll_button_2", 800, 50 ) );
    }

    GuiTab& OpenTab( const std::string& page, const std::string& nodes )
    {
        return *OpenGraph( Tab( page ) + Widget( "z", 0, 600 ),
            "t tab { down z; right z; buttons { navigation { default_id h0; nodes { h0 tab_header { subtab "
            "p0; "
            "right h1 } h1 tab_header { subtab p1; left h0; right h2 } h2 tab_header { subtab p2; left h1 } "
            "} } }"
            "subtabs { p0 subtab {" +
                Graph( nodes ) + "} p1 subtab {" + Graph( "b button" ) + "} p2 subtab {" +
                Graph( "c button" ) + "} } } z button { up t }" + ScrollNodes( "t" ) )
                    .Find<GuiTab>( "t" );
    }

    std::string GetPage()
    {
        std::string shown;
        for ( const GuiItem* page : screen->Find<GuiGroup>( "t.subtabs" )->GetChildren() )
            if ( page->IsVisible() )
                shown += page->GetIdText().View();
        return shown;
    }

    static Vector2 GetScroll( GuiScrollList& list ) { return list.GetArea().GetContent().GetOffset(); }
};
