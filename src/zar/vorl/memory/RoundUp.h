#pragma once

#include <concepts>
#include <type_traits>

namespace Vorl
{

/// The least multiple of `step` that is not below `size`. The step need not be a power of two.
template<std::integral Size>
constexpr Size RoundUp( Size size, std::type_identity_t<Size> step )
{
    return ( size + step - 1 ) / step * step;
}

} // namespace Vorl
