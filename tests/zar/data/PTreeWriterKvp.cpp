#include <vorl/data/PTreeWriterKvp.h>

#include <gtest/gtest.h>
#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/io/MemoryStream.h>

#include <support/ReportRecorder.h>

#include "TreeText.h"

using namespace Vorl;

namespace
{

std::string Write( const PTree& tree, bool pretty )
{
    MemoryStream stream;
    EXPECT_TRUE( PTreeWriterKvp( tree, pretty ).Write( stream ) );
    return std::string( stream.GetData(), std::size_t( stream.GetSize() ) );
}

TEST( PTreeWriterKvp, WritesTheIndentedAndTheCompactForm )
{
    PTree tree;
    tree.Put( "a", "1" );
    tree.Put( "b.c", "x y" );
    tree.Put( "b.d", "" );
    tree.Put( "b.d.e", "2" );
    EXPECT_EQ( Write( tree, true ), "a \"1\"\nb\n{\n\tc \"x y\"\n\td\n\t{\n\t\te \"2\"\n\t}\n\n}\n\n" );
    EXPECT_EQ( Write( tree, false ), "a 1\nb\n{\nc \"x y\"\nd\n{\ne 2\n}\n\n}\n\n" );
    EXPECT_EQ( Write( PTree(), true ), "" );
}

TEST( PTreeWriterKvp, WritesValuesThatReadBack )
{
    PTree tree;
    for ( const char* value : { "plain", "two words", " ", "//", "a//b", "{", "}x", "#ifdef win",
              "say \"hi\" to", "5\"", "\xC3\xA9" } )
        tree.AddChild( "key", value ).AddChild( "child", value );
    ReportRecorder reports;
    for ( const bool pretty : { false, true } )
    {
        PTree copy;
        EXPECT_TRUE( PTreeReaderKvp( copy ).Read( Write( tree, pretty ) ) );
        EXPECT_EQ( TreeText( copy ), TreeText( tree ) );
    }
}

/// Games name what they keep as they like.
TEST( PTreeWriterKvp, WritesKeysThatReadBack )
{
    PTree tree;
    for ( const char* key : { "plain", "steps left", " ", "", "{", "}x", "a//b", "#ifdef", "a#b", "5/6" } )
        for ( const char* value : { "", "win" } )
            tree.AddChild( key, value ).AddChild( key, value );
    ReportRecorder reports;
    for ( const bool pretty : { false, true } )
    {
        PTree copy;
        EXPECT_TRUE( PTreeReaderKvp( copy ).Read( Write( tree, pretty ) ) );
        EXPECT_EQ( TreeText( copy ), TreeText( tree ) );
        EXPECT_EQ( reports.TakeAssertions(), Texts() );
    }
}

TEST( PTreeWriterKvp, ReportsAndReplacesWhatTheFormatCannotHold )
{
    const struct
    {
        const char* key;
        const char* value;
        const char* result;
    } cases[] = {
        { "k", "\"quoted\"", "k='quoted'" },
        { "k", "a\r\n\"b\" // c", "k=a  'b' // c" },
        { "two\n\"words\"", "1", "two__words_=1" },
        { "J\xC3", "\xE2\x82 \xC3\xA9\xC3", "J?=?? \xC3\xA9?" },
    };

    ReportRecorder reports;
    for ( const auto& [key, value, result] : cases )
        for ( const bool pretty : { false, true } )
        {
            PTree tree;
            tree.AddChild( key, value );
            tree.AddChild( "next" );
            PTree copy;
            EXPECT_TRUE( PTreeReaderKvp( copy ).Read( Write( tree, pretty ) ) );
            EXPECT_EQ( TreeText( copy ), std::string( result ) + " next" );
            EXPECT_EQ( reports.TakeAssertions().size(), 1u ) << result;
        }
}

} // namespace
