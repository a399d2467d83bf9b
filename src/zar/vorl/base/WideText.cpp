#include <vorl/base/WideText.h>

#include <vorl/base/Utf8.h>

namespace Vorl
{

WideString Utf8ToWide( UtfStringView text )
{
    WideString wide;
    wide.reserve( text.size() );
    const char* end = text.data() + text.size();
    for ( const char* cursor = text.data(); cursor != end; )
    {
        const char32_t codePoint = Utf8DecodeCodePoint( cursor, end );
        if ( codePoint < 0x10000 )
            wide.push_back( char16_t( codePoint ) );
        else if ( codePoint <= 0x10FFFF )
        {
            wide.push_back( char16_t( 0xD7C0 + ( codePoint >> 10 ) ) );
            wide.push_back( char16_t( 0xDC00 + ( codePoint & 0x3FF ) ) );
        }
        else
            wide.push_back( u'\uFFFD' );
    }
    return wide;
}

UtfString WideToUtf8( std::u16string_view text )
{
    const auto isHigh = []( char16_t unit ) { return ( unit & 0xFC00 ) == 0xD800; };
    const auto isLow = []( char16_t unit ) { return ( unit & 0xFC00 ) == 0xDC00; };

    UtfString utf8;
    utf8.reserve( text.size() );
    for ( std::size_t i = 0; i < text.size(); ++i )
    {
        char32_t codePoint = text[i];
        if ( isHigh( text[i] ) && i + 1 < text.size() && isLow( text[i + 1] ) )
            codePoint = 0x10000 + ( ( codePoint & 0x3FF ) << 10 ) + ( text[++i] & 0x3FF );
        utf8 += EncodeUtf8CodePoint( codePoint );
    }
    return utf8;
}

} // namespace Vorl
