#pragma once

#include <vorl/base/UtfString.h>

namespace Vorl
{

class World;

/// What a world's entities are made of, for the log: how many there are of each combination of components, and
/// of each component, the most frequent first. Components without a reflected type are reported.
UtfString DumpWorldStatistics( const World& world );

} // namespace Vorl
