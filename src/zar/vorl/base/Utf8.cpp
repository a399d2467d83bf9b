#include <vorl/base/Utf8.h>

namespace Vorl
{

std::size_t Utf8ByteOffset( std::string_view text, std::size_t count )
{
    const char* cursor = text.data();
    const char* end = cursor + text.size();
    for ( ; count > 0 && cursor != end && *cursor != 0; --count )
        cursor = Utf8Advance( cursor, end );
    return std::size_t( cursor - text.data() );
}

std::size_t Utf8Length( std::string_view text )
{
    std::size_t length = 0;
    const char* end = text.data() + text.size();
    for ( const char* cursor = text.data(); cursor != end && *cursor != 0; ++length )
        cursor = Utf8Advance( cursor, end );
    return length;
}

char32_t Utf8DecodeCodePoint( const char*& cursor, const char* end )
{
    const char* begin = cursor;
    cursor = Utf8Advance( cursor, end );
    const auto lead = static_cast<unsigned char>( *begin );
    const std::size_t length = Utf8SequenceLength( *begin );
    if ( length == 1 || cursor != begin + length )
        return lead;
    char32_t codePoint = lead & ( 0x7Fu >> length );
    for ( const char* next = begin + 1; next != cursor; ++next )
        codePoint = ( codePoint << 6 ) | ( static_cast<unsigned char>( *next ) & 0x3F );
    return codePoint;
}

Utf8CodePoint EncodeUtf8CodePoint( char32_t codePoint )
{
    if ( codePoint < 0x80 )
        return { { char( codePoint ) }, 1 };
    const auto continuation = [codePoint]( int shift )
    { return char( 0x80 | ( ( codePoint >> shift ) & 0x3F ) ); };
    if ( codePoint < 0x800 )
        return { { char( 0xC0 | codePoint >> 6 ), continuation( 0 ) }, 2 };
    if ( codePoint < 0x10000 )
        return { { char( 0xE0 | codePoint >> 12 ), continuation( 6 ), continuation( 0 ) }, 3 };
    return {
        { char( 0xF0 | ( codePoint >> 18 & 7 ) ), continuation( 12 ), continuation( 6 ), continuation( 0 ) },
        4 };
}

std::size_t Utf8FindInSet( std::string_view text, std::string_view set, SetSearch search )
{
    const char* end = text.data() + text.size();
    const char* setEnd = set.data() + set.size();
    const char* cursor = text.data();
    while ( cursor != end && *cursor != 0 )
    {
        const std::size_t offset = std::size_t( cursor - text.data() );
        const char32_t codePoint = Utf8DecodeCodePoint( cursor, end );
        bool found = false;
        for ( const char* member = set.data(); !found && member != setEnd && *member != 0; )
            found = Utf8DecodeCodePoint( member, setEnd ) == codePoint;
        if ( found == ( search == SetSearch::FirstOf ) )
            return offset;
    }
    return std::string_view::npos;
}

} // namespace Vorl
