#include <vorl/data/PTree.h>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>

#include "TreeText.h"

using namespace Vorl;

namespace
{

TEST( PTree, FindsAndMakesNodesByPath )
{
    PTree tree;
    tree.Put( "window.size.x", 640 );
    tree.Put( "window.size.y", 0.1f );
    tree.Put( "window.visible", true );
    tree.AddChild( "window", "second" ).AddChild( "size", tree.GetChild( "window.size" ) );
    tree.Put( "window.size.x", 800u );
    EXPECT_EQ( TreeText( tree ),
        "window{size{x=800 y=0.100000001} visible=1} window=second{size{x=640 y=0.100000001}}" );

    EXPECT_TRUE( tree.HasChild( "window.size" ) );
    for ( const char* path : { "size", "window.size.x.y", ".window", "window..size" } )
        EXPECT_FALSE( tree.HasChild( path ) ) << path;

    EXPECT_EQ( tree.GetValueView( "window.visible", "0" ), "1" );
    EXPECT_EQ( tree.GetValue( "window.hidden", "0" ), "0" );
    const UtfString none = "none";
    EXPECT_EQ( &tree.GetValueRef( "window.hidden", none ), &none );
    UtfStringView view;
    EXPECT_TRUE( tree.TryGetValueView( "window.size", view, "default" ) );
    EXPECT_EQ( view, "" );
}

TEST( PTree, ReadsNumbers )
{
    PTree tree;
    tree.Put( "width", "12px" );
    tree.Put( "name", "box" );
    tree.Put( "port", "65536" );
    EXPECT_EQ( tree.Get( "width", 5 ), 12 );
    EXPECT_EQ( tree.Get( "height", 0.1f ), 0.1f );
    std::uint16_t port = 1;
    EXPECT_FALSE( tree.TryGet( "none", port, 7 ) );
    EXPECT_EQ( port, 7 );

    ReportRecorder reports;
    EXPECT_TRUE( tree.TryGet( "port", port, 7 ) );
    EXPECT_EQ( port, 0 );
    EXPECT_EQ( tree.Get( "name", 5 ), 0 );
    EXPECT_EQ(
        reports.TakeAssertions(), Texts( { "ERROR: failed lexical_cast!", "ERROR: failed lexical_cast!" } ) );
}

TEST( PTree, ReportsAMissingNode )
{
    const PTree tree;
    ReportRecorder reports;
    EXPECT_THROW( tree.GetChild( "none" ), AbortReported );
    EXPECT_EQ( TreeText( tree.GetChildOrEmpty( "none" ) ), "" );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "false" } );
}

} // namespace
