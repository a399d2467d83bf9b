#pragma once

#include <cstdint>

namespace Vorl
{

/// Whether a 16-bit index leads anywhere; -1 stands for none.
constexpr bool IsValidIndex16( std::int16_t index )
{
    return index != -1;
}

} // namespace Vorl
