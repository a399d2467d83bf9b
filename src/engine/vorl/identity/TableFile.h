#pragma once

#include <vorl/data/PTree.h>
#include <vorl/report/ReadingScope.h>

namespace Vorl
{

class MemoryStream;

/// What a file of names holds, read through the file system. That it is missing is logged and gives an empty
/// tree; so does, with a report, a broken one. What is reported while the object lives names the file, so let
/// it live for as long as it is read:
///
///     teams.Read( TableFile( "scripts/teams.kvp" ) );
class TableFile : public PTree
{
public:
    explicit TableFile( UtfStringView path );

private:
    TableFile( UtfStringView path, MemoryStream file );

    const ReadingScope m_scope;
};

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
