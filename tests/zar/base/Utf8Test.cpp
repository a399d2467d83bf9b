#include <gtest/gtest.h>

#include <vorl/base/Utf8.h>
#include <vorl/base/WideText.h>

using namespace Vorl;
using namespace std::literals;

TEST( Utf8, WalksByTheLeadByteAndNeverPastTheEnd )
{
    struct Case
    {
        std::string_view text;
        std::size_t length;
        std::size_t offsetOfTwo;
    };

    for ( const Case& c : {
              Case{ "", 0, 0 }, { "ab\xC3\xA9", 3, 2 }, { "\xE2\x82\xAC\xF0\x9F\x98\x80x", 3, 7 },
              { "\x80\xFFx", 3, 2 },  // bytes that lead nothing
              { "a\xE2\x82", 2, 3 },  // cut short by the end
              { "a\xE2\0b"sv, 2, 2 }, // cut short by a NUL byte, which ends the text
              { "\xC3,x", 2, 3 },     // whatever follows a lead byte belongs to it
          } )
    {
        EXPECT_EQ( Utf8Length( c.text ), c.length ) << c.text;
        EXPECT_EQ( Utf8ByteOffset( c.text, 2 ), c.offsetOfTwo ) << c.text;
        EXPECT_EQ( Utf8ByteOffset( c.text, 99 ), Utf8ByteOffset( c.text, c.length ) ) << c.text;
    }
}

TEST( Utf8, DecodesWhatItEncodes )
{
    for ( const auto& [codePoint, bytes] :
        { std::pair( U'A', "A"sv ), { U'\x7FF', "\xDF\xBF" }, { U'\x800', "\xE0\xA0\x80" },
            { U'\xFFFF', "\xEF\xBF\xBF" }, { U'\x1F600', "\xF0\x9F\x98\x80" } } )
    {
        EXPECT_EQ( std::string_view( EncodeUtf8CodePoint( codePoint ) ), bytes );
        const char* cursor = bytes.data();
        EXPECT_EQ( Utf8DecodeCodePoint( cursor, bytes.data() + bytes.size() ), codePoint );
        EXPECT_EQ( cursor, bytes.data() + bytes.size() );
    }
}

TEST( Utf8, BecomesUtf16AndBack )
{
    struct Case
    {
        std::string_view utf8;
        std::u16string_view wide;
    };

    for ( const Case& c : {
              Case{ "", u"" },
              { "A\xC3\xA9\xE2\x82\xAC", u"A\u00E9\u20AC" },
              { "\xF0\x9F\x98\x80!", u"\U0001F600!" },
              { "\xF4\x8F\xBF\xBF", u"\U0010FFFF" },
              { "\xED\xB0\x80x", u"\xDC00x" }, // half a pair
              { "\xED\xA0\xBD", u"\xD83D" },
              { "a\0b"sv, u"a\0b"sv },
          } )
    {
        EXPECT_EQ( Utf8ToWide( c.utf8 ), c.wide );
        EXPECT_EQ( WideToUtf8( c.wide ), c.utf8 );
    }
    EXPECT_EQ( Utf8ToWide( "\xF4\x90\x80\x80" ), u"\uFFFD" );
}
