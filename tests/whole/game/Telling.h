#pragma once

#include <iosfwd>
#include <map>
#include <string>
#include <vector>

namespace Vorl
{
class World;
}

/// All that a world shows of itself between two frames. Each subject, such as "entity 7/TransformComponent", has a
/// line for each of its values: "/position/x=2".
using Telling = std::map<std::string, std::string>;

/// The stored form of every component, system and waiting event; and what follows from those without being stored:
/// which components there are, the places in the world, the bones, and what meshes hand to their programs.
Telling Tell( Vorl::World& world );

/// For another process.
void Write( std::ostream& out, const Telling& telling );
Telling ReadTelling( std::istream& in );

/// Stands for a value that one side does not have.
inline constexpr char cNoValue[] = "(none)";

struct Difference
{
    std::string path, first, second;
};

std::vector<Difference> Compare( const Telling& first, const Telling& second );
