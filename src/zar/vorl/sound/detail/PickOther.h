#pragma once

#include <vorl/math/Random.h>

namespace Vorl
{

/// One of so many places at random, but not the last one while there is another. A last one that is not among them
/// rules none out.
inline std::size_t PickOther( std::size_t count, std::size_t last )
{
    const bool skips = last < count && count > 1;
    const auto pick = std::size_t( Random::Instance().GetInt( 0, int( count ) - 1 - skips ) );
    return pick + ( skips && pick >= last );
}

} // namespace Vorl
