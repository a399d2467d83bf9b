#pragma once

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

/// Stores a list of owning pointers. An empty one that is read fails the file.
template<class List>
bool SerializeFullList( SerializationArchive& archive, List& list, const char* name )
{
    const bool isThere = archive.Serialize( name, list );
    if ( archive.IsLoading() && std::ranges::any_of( list, []( const auto& entry ) { return !entry; } ) )
    {
        list.clear();
        archive.Fail( Message( "an entry of ", name, " is empty" ).View() );
    }
    return isThere;
}

} // namespace Vorl
