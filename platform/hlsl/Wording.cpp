#include <platform/hlsl/Wording.h>

#include <algorithm>
#include <string_view>

namespace Hlsl
{
namespace
{

/// A number that takes all 32 bits, such as 0xFFFFFFFF or 4294967295, is no int but a uint, which the reader has to be
/// told.
void MarkUnsigned( std::string& text )
{
    const auto isDigit = []( unsigned char character ) { return std::isdigit( character ) != 0; };
    const auto isHexDigit = []( unsigned char character ) { return std::isxdigit( character ) != 0; };
    for ( std::size_t begin = 0, end = 0; begin < text.size(); begin = end )
    {
        end =
            std::size_t( std::find_if_not( text.begin() + std::ptrdiff_t( begin ), text.end(), IsWordPart ) -
                         text.begin() );
        std::string_view word( text.data() + begin, end - begin );
        end = std::max( end, begin + 1 );
        const bool isHex = word.starts_with( "0x" ) || word.starts_with( "0X" );
        if ( isHex )
            word.remove_prefix( 2 );
        word.remove_prefix( std::min( word.find_first_not_of( '0' ), word.size() ) );
        const std::size_t previous = begin > 0 ? text.find_last_not_of( ' ', begin - 1 ) : text.npos;
        const char before = previous == text.npos ? ';' : text[previous];
        const char after = end < text.size() ? text[end] : ';';
        const bool isLarge =
            isHex
                ? word.size() == 8 && word[0] >= '8' && std::ranges::all_of( word, isHexDigit )
                : word.size() == 10 && word >= "2147483648" && word <= "4294967295" &&
                      std::ranges::all_of( word, isDigit ) && before != '.' && before != '-' && after != '.';
        if ( isLarge )
            text.insert( end++, 1, 'u' );
    }
}

/// What stands in braces behind a sampler, as in `SamplerState smooth { Filter = ANISOTROPIC; };`, is for programs that
/// look there. Here a material says it, and the reader knows some of the words only.
void DropSamplerStates( std::string& text )
{
    for ( const std::string_view type : { "SamplerState", "SamplerComparisonState" } )
        for ( std::size_t at = 0; ( at = text.find( type, at ) ) != text.npos; at += type.size() )
        {
            std::size_t begin = text.find_first_of( "{;,()=:", at );
            if ( begin != text.npos && text[begin] == ':' ) // a register
                begin = text.find_first_of( "{;", begin );
            const std::size_t end = text.find( '}', at );
            if ( begin == text.npos || end == text.npos || text[begin] != '{' ||
                 IsWordPart( text[at + type.size()] ) || ( at > 0 && IsWordPart( text[at - 1] ) ) )
                continue;
            std::replace_if(
                text.begin() + std::ptrdiff_t( begin ), text.begin() + std::ptrdiff_t( end ) + 1,
                []( char character ) { return character != '\n'; }, ' ' );
        }
}

} // namespace

void CorrectWording( std::string& text )
{
    MarkUnsigned( text );
    DropSamplerStates( text );
}

} // namespace Hlsl
