#pragma once

#include <cstdint>

namespace Vorl
{

/// Where the makers of keyboards have the light of a key.
struct LampKey
{
    std::uint8_t virtualKey;
    std::uint8_t razerRow;
    std::uint8_t razerColumn;
    std::uint16_t auraCode;
};

/// Null for a key without a light.
const LampKey* FindLampKey( int virtualKey );

} // namespace Vorl
