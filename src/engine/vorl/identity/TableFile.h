#pragma once

#include <vorl/data/PTree.h>

namespace Vorl
{

/// What a file of names holds, read through the file system. That it is missing is logged and gives an empty
/// tree; so does, with a report, a broken one.
PTree ReadTableFile( UtfStringView path );

/// The lines of every outermost block of that name.
template<class Function>
void ForEachLine( const PTree& file, UtfStringView block, Function function )
{
    for ( const auto& [name, lines] : file )
        if ( name == block )
            for ( const auto& [key, line] : lines )
                function( key, line );
}

} // namespace Vorl
