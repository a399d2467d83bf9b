#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

/// Reads what the parser does not tell about the objects of a file.
namespace Fbx
{

/// A name as people gave it, in one line. The text form writes quotes in another way, which the parser leaves.
std::string ToName( std::string_view text );

/// Visits the objects of a kind, "Model" for nodes, in their order. Their names can be changed, but not their lengths.
void VisitObjects( std::string& file, std::string_view kind,
    const std::function<void( std::int64_t id, char* name, std::size_t size )>& visit );

/// Visits what belongs to what, in its order, and to which property of it; most belongs to the whole.
void VisitConnections( const std::string& file,
    const std::function<void( std::int64_t child, std::int64_t parent, std::string_view property )>& visit );

} // namespace Fbx
