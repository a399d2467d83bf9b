#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>

namespace Fbx
{

/// The parser refers to nodes by name, but nodes may share one. So this gives those that come later names of their
/// own, as long as the true ones, before the file is parsed.
class UniqueNodes
{
public:
    explicit UniqueNodes( std::string& file );

    /// What the file calls the node that the parser knows by this name.
    std::string_view GetTrueName( std::string_view name ) const;

private:
    /// The name is `size` bytes of the file.
    void Rename( char* name, std::size_t size );

    std::set<std::string> m_names;
    std::map<std::string, std::uint64_t> m_counts;
    std::map<std::string, std::string, std::less<>> m_trueNames;
};

} // namespace Fbx
