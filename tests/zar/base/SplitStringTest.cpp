#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <vorl/base/ReplaceAll.h>
#include <vorl/base/SplitString.h>

using namespace Vorl;
using testing::ElementsAreArray;

TEST( SplitString, FindsThePieces )
{
    struct Case
    {
        const char* text;
        const char* delimiters;
        bool compress;
        std::vector<const char*> pieces;
        const char* quotes = "";
    };

    for ( const Case& c : {
              Case{ "a,b,,c", ",", false, { "a", "b", "", "c" } },
              { "a,b,", ",", false, { "a", "b", "" } },
              { ",a", ",", false, { "", "a" } },
              { ",", ",", false, { "", "" } },
              { "a b;c", "; ", false, { "a", "b", "c" } },
              { "abc", "", false, { "abc" } },
              { "", ",", false, {} },
              { "\xC3\xA9,\xC3\xBC,", ",", false, { "\xC3\xA9", "\xC3\xBC", "" } },
              { "a\xE2\x82\xAC"
                "b",
                  "\xE2\x82\xAC", false, { "a", "b" } },

              { " a  b ", " ", true, { "a", "b" } },
              { "Idle|Run", "|", true, { "Idle", "Run" } },
              { "   ", " ", true, {} },
              { "", " ", true, {} },

              { "%a%,b", ",", false, { "a", "", "b" }, "%" },
              { "%a,b%", ",", false, { "a,b" }, "%" },
              { "%%", ",", false, { "" }, "%" },
              { "a,%b,c", ",", false, { "a", "b,c" }, "%" },
              { "a,%", ",", false, { "a" }, "%" },
              { "a%b,c", ",", false, { "a%b", "c" }, "%" },

              { "x %a b% y", " ", true, { "x", "a b", "y" }, "%" },
              { "x 'a%b' y", " ", true, { "x", "a%b", "y" }, "%'" },
              { "x %% y", " ", true, { "x", "y" }, "%" },
              { "x %a b", " ", true, { "x", "a b" }, "%" },
              { "x %", " ", true, { "x", "" }, "%" },
          } )
    {
        EXPECT_THAT(
            SplitStringAnyOf( c.text, c.delimiters, c.compress, c.quotes ), ElementsAreArray( c.pieces ) )
            << c.text;
        Vector<UtfString> tokens{ "left", "over" };
        EXPECT_THAT(
            SplitString( tokens, c.text, c.delimiters, c.compress, c.quotes ), ElementsAreArray( c.pieces ) )
            << c.text;
    }
}

TEST( ReplaceAll, GoesFromLeftToRight )
{
    EXPECT_EQ( ReplaceAll( " 1, 2 ", " ", "" ), "1,2" );
    EXPECT_EQ( ReplaceAll( "aaa", "aa", "ba" ), "baa" );
    EXPECT_EQ( ReplaceAll( "abc", "", "x" ), "abc" );
}
