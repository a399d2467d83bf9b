#include <vorl/base/ReplaceAll.h>

namespace Vorl
{

UtfString ReplaceAll( UtfStringView text, UtfStringView search, UtfStringView replacement )
{
    UtfString result;
    if ( !search.empty() )
        for ( std::size_t found; ( found = text.find( search ) ) != text.npos; )
        {
            result += text.substr( 0, found );
            result += replacement;
            text.remove_prefix( found + search.size() );
        }
    result += text;
    return result;
}

} // namespace Vorl
