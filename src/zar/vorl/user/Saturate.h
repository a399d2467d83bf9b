#pragma once

#include <cstdint>
#include <limits>

#include <vorl/base/Clamp.h>

namespace Vorl
{

/// The nearest number that a platform's 32 bits can hold.
constexpr std::int32_t SaturateTo32Bits( std::int64_t value )
{
    using Limits = std::numeric_limits<std::int32_t>;
    return std::int32_t( Clamp<std::int64_t>( value, Limits::min(), Limits::max() ) );
}

} // namespace Vorl
