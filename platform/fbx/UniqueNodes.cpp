#include "UniqueNodes.h"

#include <algorithm>

#include "Objects.h"

namespace Fbx
{

UniqueNodes::UniqueNodes( std::string& file )
{
    VisitObjects(
        file, "Model", [this]( std::int64_t, char* name, std::size_t size ) { Rename( name, size ); } );
}

std::string_view UniqueNodes::GetTrueName( std::string_view name ) const
{
    const auto found = m_trueNames.find( name );
    return found == m_trueNames.end() ? name : found->second;
}

void UniqueNodes::Rename( char* name, std::size_t size )
{
    const std::string trueName( name, size );
    std::string unique = trueName;
    // Counts in letters from the end of the name on.
    for ( std::uint64_t& count = m_counts[trueName]; !m_names.insert( unique ).second; ++count )
    {
        std::uint64_t rest = count;
        for ( std::size_t place = size; place-- > 0 && ( rest > 0 || place == size - 1 ); rest /= 26 )
            unique[place] = char( 'a' + rest % 26 );
        if ( rest > 0 || size == 0 )
            return; // as many nodes have so short a name as there are letters for
    }
    if ( unique != trueName )
    {
        std::copy( unique.begin(), unique.end(), name );
        m_trueNames[unique] = trueName;
    }
}

} // namespace Fbx
