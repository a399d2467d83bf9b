#include <vorl/base/Windows1252.h>

#include <cstring>

#include <vorl/base/Utf8.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

/// Those from 0x80 to 0x9F. The others are the first characters of Unicode.
static constexpr char16_t cSpecial[] =
    u"\u20AC\x81\u201A\u0192\u201E\u2026\u2020\u2021\u02C6\u2030\u0160\u2039"
    u"\u0152\x8D\u017D\x8F\x90\u2018\u2019\u201C\u201D\u2022\u2013\u2014\u02DC"
    u"\u2122\u0161\u203A\u0153\x9D\u017E\u0178";

static const char* SkipAscii( const char* cursor, const char* end )
{
    constexpr std::uint64_t cHighBits = 0x8080808080808080;
    for ( std::uint64_t eight; end - cursor >= 8; cursor += 8 )
        if ( std::memcpy( &eight, cursor, 8 ); eight & cHighBits )
            break;
    while ( cursor != end && static_cast<unsigned char>( *cursor ) < 0x80 )
        ++cursor;
    return cursor;
}

std::size_t FindNonUtf8( UtfStringView text )
{
    const char* const end = text.data() + text.size();
    for ( const char* cursor = text.data(); ( cursor = SkipAscii( cursor, end ) ) != end; )
    {
        const auto lead = static_cast<unsigned char>( *cursor );
        const std::size_t length = Utf8SequenceLength( *cursor );
        const UtfStringView rest( cursor + 1, std::min<std::size_t>( length, end - cursor ) - 1 );
        if ( lead < 0xC2 || lead > 0xF4 || rest.size() + 1 != length ||
             !std::ranges::all_of( rest, []( char c ) { return ( c & 0xC0 ) == 0x80; } ) )
            return std::size_t( cursor - text.data() );
        cursor += length;
    }
    return text.npos;
}

UtfString DecodeWindows1252( UtfStringView text )
{
    UtfString decoded;
    decoded.reserve( text.size() );
    for ( const char character : text )
    {
        const auto byte = static_cast<unsigned char>( character );
        decoded += EncodeUtf8CodePoint( byte >= 0x80 && byte < 0xA0 ? cSpecial[byte - 0x80] : byte );
    }
    return decoded;
}

void ReportWindows1252( int line )
{
    Assert( Message( "Line ", line, " is no UTF-8, and is taken for Windows-1252. Save the file as UTF-8" ) );
}

} // namespace Vorl
