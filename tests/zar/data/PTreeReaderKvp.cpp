#include <vorl/data/PTreeReaderKvp.h>

#include <gtest/gtest.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/io/NativeFilePosix.h>

#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>

#include "TreeText.h"

using namespace Vorl;

namespace
{

TEST( PTreeReaderKvp, ReadsEntriesBlocksCommentsAndSections )
{
    const struct
    {
        UtfStringView text;
        const char* tree;
    } cases[] = {
        { "", "" },
        { "a \"two words\"\nb\n", "a=two words b" },
        { "name\n{\n\tsize 12\n}\n\nnext 1\r\n", "name{size=12} next=1" },
        { "a \"1\" {\n b {\n c 2\n }\n}\n", "a=1{b{c=2}}" },
        { "a\n{\nb \"1\"}\nc\n", "a{b=1} c" },
        // what a value keeps, and what it loses
        { "k word  and { \"more\" } # \t \n", "k=word  and { \"more\" } #" },
        { "k word   // a comment\nj http://host\n", "k=word j=http:" },
        { "k \"http://host\" // a comment\n", "k=http://host" },
        { "path a/b/c\n/ 1\n", "path=a/b/c /=1" },
        { "k \"\xC3\xA9\"\n", "k=\xC3\xA9" },
        { "k \" \"\n", "k= " },
        // quotes around keys count at the start of a line and behind braces
        { "\"a b\" 1\n\"c\" 2\n\t\"d e\"\n", "a b=1 c=2 d e" },
        { "a\n{\n\"x y\" 1\n}\n\"z {\" 2\n", "a{x y=1} z {=2" },
        { "a \"1\" \"b\"\n", "a=1 \"b\"" },
        { "\xEF\xBB\xBF\"a b\" 1\n", "a b=1" },
        // a last line without a line break
        { "a 1\nb 2", "a=1 b=2" },
        { "a 1\nb", "a=1 b" },
        { "a \"1\"", "a=1" },
        // sections
        { "#ifdef win\np 1\n#else\np 2\n#endif\n", "p=1" },
        { "#ifdef linux\np 1\n#else\np 2\n#endif\nq 3\n", "p=2 q=3" },
        { "#ifndef  win \np 1\n#endif\n", "" },
        { "#ifndef mac\np 1\n#endif q 2\n", "p=1 q=2" },
        { "#ifdef mac\n{ }\n// #endif\np 1\n#endif\nq 2\n", "q=2" },
        { "#define word\n#endif\n", "#define=word #endif" },
        { "k #ifdef win\n", "k=#ifdef win" },
    };

    ReportRecorder reports;
    for ( const auto& [text, expected] : cases )
    {
        PTree tree;
        EXPECT_TRUE( PTreeReaderKvp( tree ).Read( text ) ) << text;
        EXPECT_EQ( TreeText( tree ), expected ) << text;
    }
}

TEST( PTreeReaderKvp, TakesWhatIsNoUtf8ForWindows1252 )
{
    ReportRecorder reports;
    PTree tree;
    EXPECT_TRUE(
        PTreeReaderKvp( tree ).Read( "// f\xFCr\na Ger\xE4usche\nb \"5 \x80\"\nc \xC3\xA9t\xC3\xA9\n" ) );
    EXPECT_EQ( TreeText( tree ), "a=Geräusche b=5 € c=été" );
    EXPECT_EQ( reports.TakeAssertions(),
        Texts{ "Line 2 is no UTF-8, and is taken for Windows-1252. Save the file as UTF-8" } );
}

TEST( PTreeReaderKvp, RefusesTextsWhoseBracesDoNotMatch )
{
    const std::string deep = []
    {
        std::string text;
        for ( int i = 0; i < 100000; ++i )
            text += "a {";
        return text;
    }();

    const struct
    {
        UtfStringView text;
        const char* report;
    } cases[] = {
        { "{\n}\n", "Syntax error: unexpected '{' character in line 1" },
        { "a\n{\n}\n\n{\n", "Syntax error: unexpected '{' character in line 5" },
        { "a\r\n{\r\n b 1\r\n c\r\n {\r\n", "Syntax error: missing '}' for the block opened in line 5" },
        { "a\n{\n b { c 1 }\n}\n", "Syntax error: missing '}' for the block opened in line 2; the one in "
                                   "line 3 belongs to a value: put "
                                   "it on a line of its own, or the value into quotes" },
        { deep, "Syntax error: too many nested blocks in line 1" },
    };

    ReportRecorder reports;
    for ( const auto& [text, report] : cases )
    {
        PTree tree;
        tree.Put( "old", "1" );
        EXPECT_FALSE( PTreeReaderKvp( tree ).Read( text ) );
        EXPECT_EQ( reports.TakeAssertions(), Texts{ report } );
        EXPECT_EQ( TreeText( tree ), "old=1" );
    }
}

TEST( PTreeReaderKvp, ReportsSmallerFaultsAndGoesOn )
{
    const struct
    {
        UtfStringView text;
        const char* report;
        const char* tree;
    } cases[] = {
        { "}\na\n{\nb 1\n}\n}\nc 2\n", "Error: PTree root was removed from stack", "a{b=1} c=2" },
        { "\"a\nb 1\n", "Error: line break inside quote. Missing closing qoute-mark? (line: 1)", "a b=1" },
        { "a 1\nb \"2 \nc 3\n", "Error: line break inside quote. Missing closing quote-mark? (line: 2)",
            "a=1 b=2  c=3" },
        { "a \"1", "Error: line break inside quote. Missing closing quote-mark? (line: 1)", "a=1" },
    };

    ReportRecorder reports;
    for ( const auto& [text, report, expected] : cases )
    {
        PTree tree;
        EXPECT_TRUE( PTreeReaderKvp( tree ).Read( text ) );
        EXPECT_EQ( reports.TakeAssertions().at( 0 ), report );
        EXPECT_EQ( TreeText( tree ), expected );
    }
    PTree tree;
    EXPECT_TRUE( PTreeReaderKvp( tree ).Read( "a }\n{\nb 1\n}\n" ) );
    EXPECT_EQ( TreeText( tree ), "a{b=1}" );
    const std::string brace = "Syntax error: unexpected '}' character in line ";
    EXPECT_EQ( reports.TakeLines(), ( Texts{ brace + "1", brace + "6", brace + "1" } ) );
}

void TestStream( SeekableStream& stream )
{
    constexpr UtfStringView text = "head 0\na 1\nb\n{\nc 2\n}\nd 3\n";
    ASSERT_EQ( stream.Write( text.data(), text.size() ), std::int64_t( text.size() ) );
    stream.Seek( 7, SeekOrigin::Start );

    PTree tree;
    EXPECT_TRUE( PTreeReaderKvp( tree, false ).Read( &stream ) );
    EXPECT_EQ( TreeText( tree ), "a=1 b{c=2}" );
    EXPECT_EQ( stream.Tell(), std::int64_t( text.find( '}' ) + 1 ) );
    EXPECT_TRUE( PTreeReaderKvp( tree ).Read( &stream ) );
    EXPECT_EQ( TreeText( tree ), "a=1 b{c=2} d=3" );
    EXPECT_TRUE( PTreeReaderKvp( tree ).Read( &stream ) );
    EXPECT_EQ( TreeText( tree ), "a=1 b{c=2} d=3" );
}

TEST( PTreeReaderKvp, ReadsAStreamFromItsPositionToTheEndOfABlock )
{
    MemoryStream memory;
    TestStream( memory );

    const TemporaryFolder folder;
    NativeFilePosix file;
    ASSERT_EQ( file.Open( folder / "text.kvp", FileMode::Create ), 1 );
    TestStream( file );
    file.Close();

    ReportRecorder reports;
    PTree tree;
    for ( SeekableStream* missing : std::initializer_list<SeekableStream*>{ nullptr, &file } )
    {
        EXPECT_FALSE( PTreeReaderKvp( tree ).Read( missing ) );
        EXPECT_EQ(
            reports.TakeAssertions(), Texts{ "ERROR: Invalid input stream (usually a file is missing)!" } );
    }
}

} // namespace
