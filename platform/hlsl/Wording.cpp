#include <platform/hlsl/Wording.h>

#include <algorithm>
#include <string_view>

namespace Hlsl
{
namespace
{

/// A number with all 32 bits, such as 0xFFFFFFFF, is no int but a uint, which the reader has to be told.
void MarkUnsigned( std::string& text )
{
    for ( std::size_t at = 0; ( at = text.find_first_of( "xX", at ) ) != text.npos; ++at )
    {
        if ( at == 0 || text[at - 1] != '0' || ( at > 1 && IsWordPart( text[at - 2] ) ) )
            continue;
        const auto begin = std::find_if(
            text.begin() + std::ptrdiff_t( at ) + 1, text.end(), []( char digit ) { return digit != '0'; } );
        const auto end = std::find_if_not( begin, text.end(), IsWordPart );
        constexpr std::ptrdiff_t cMostDigits = 8;
        if ( end - begin == cMostDigits && *begin >= '8' &&
             std::all_of( begin, end, []( unsigned char digit ) { return std::isxdigit( digit ); } ) )
            text.insert( end, 'u' );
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
