#include <contrib/ogre/material/script/ScriptValues.h>

namespace Vorl
{

void ScriptValues::Report( ScriptError error, std::string_view pattern ) const
{
    std::string message;
    for ( std::size_t at = 0; at < pattern.size(); ++at )
        if ( pattern[at] != '%' )
            message += pattern[at];
        else if ( const char sign = pattern[++at]; sign == 'w' )
            message += node.word;
        else if ( sign == 'v' )
            message += GetLast();
        else if ( const std::size_t place = sign - '0'; place < node.values.size() )
            message += node.values[place];
    node.Report( error, message );
}

} // namespace Vorl
