#include <platform/com/WideText.h>

#include <bit>

namespace Com
{
namespace
{

constexpr char32_t cReplacement = 0xFFFD;
constexpr char32_t cLastCharacter = 0x10FFFF;

} // namespace

std::string ToUtf8( std::wstring_view text )
{
    std::string result;
    for ( const wchar_t unit : text )
    {
        const char32_t character = char32_t( unit ) > cLastCharacter ? cReplacement : char32_t( unit );
        const int more = ( character >= 0x80 ) + ( character >= 0x800 ) + ( character >= 0x10000 );
        result += char( ( more ? 0xFF80 >> more : 0 ) | character >> 6 * more );
        for ( int left = more - 1; left >= 0; --left )
            result += char( 0x80 | ( character >> 6 * left & 0x3F ) );
    }
    return result;
}

std::wstring ToWide( std::string_view text )
{
    std::wstring result;
    for ( std::size_t at = 0; at < text.size(); )
    {
        const auto lead = static_cast<unsigned char>( text[at++] );
        const int length = std::countl_one( lead );
        char32_t character = lead & 0x7F >> length;
        int missing = length > 1 ? length - 1 : 0;
        for ( ; missing > 0 && at < text.size() && ( text[at] & 0xC0 ) == 0x80; --missing )
            character = character << 6 | char32_t( text[at++] & 0x3F );
        const bool broken = missing > 0 || length == 1 || length > 4 || character > cLastCharacter;
        result += wchar_t( broken ? cReplacement : character );
    }
    return result;
}

} // namespace Com
