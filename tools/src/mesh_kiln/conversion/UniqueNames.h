#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

namespace MeshKiln
{

/// Tells equal names apart by "_2", "_3" and so on. The first of them stays as it is, and so does every name that
/// nobody else has.
inline std::vector<std::string> MakeUnique( std::vector<std::string> names )
{
    std::set<std::string> taken( names.begin(), names.end() );
    std::map<std::string, int> counts;
    for ( std::string& name : names )
        if ( int& count = counts[name]; ++count > 1 )
        {
            const std::string shared = name;
            while ( !taken.insert( name = shared + "_" + std::to_string( count ) ).second )
                ++count;
        }
    return names;
}

} // namespace MeshKiln
