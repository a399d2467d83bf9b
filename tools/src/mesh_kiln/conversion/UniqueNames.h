#pragma once

#include <set>
#include <string>

namespace MeshKiln
{

/// Hands out names of which no two are the same.
class UniqueNames
{
public:
    /// The name itself, or with "_2", "_3" and so on when it is taken.
    std::string Take( const std::string& name )
    {
        std::string unique = name;
        for ( int i = 2; !m_taken.insert( unique ).second; ++i )
            unique = name + "_" + std::to_string( i );
        return unique;
    }

private:
    std::set<std::string> m_taken;
};

} // namespace MeshKiln
