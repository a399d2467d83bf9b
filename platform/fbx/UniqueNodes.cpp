#include "UniqueNodes.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace Fbx
{

UniqueNodes::UniqueNodes( std::string& file )
{
    constexpr std::string_view Text = ", \"Model::", Binary( "\5ModelL", 7 ), BinaryEnd( "\0\1Model", 7 );
    const bool isText = !file.starts_with( "Kaydara FBX Binary" );
    const std::string_view start = isText ? Text : Binary;
    for ( std::size_t at = 0; ( at = file.find( start, at ) ) != file.npos; )
    {
        at += start.size();
        std::size_t end;
        if ( isText )
            end = file.find( '"', at );
        else
        {
            // The number of the node, then the name's letter, length and bytes.
            constexpr std::size_t Before = sizeof( std::uint64_t ) + 1;
            std::uint32_t length;
            if ( file.size() - at < Before + sizeof( length ) )
                return;
            std::memcpy( &length, &file[at + Before], sizeof( length ) );
            at += Before + sizeof( length );
            if ( file[at - sizeof( length ) - 1] != 'S' || length > file.size() - at )
                continue;
            end = file.find( BinaryEnd, at );
            if ( end != at + length - BinaryEnd.size() )
                continue;
        }
        if ( end == file.npos )
            return;
        Rename( &file[at], end - at );
    }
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
