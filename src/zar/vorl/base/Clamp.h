#pragma once

namespace Vorl
{

/// The value between two bounds. When the bounds cross, the low one wins.
template<class T>
constexpr T Clamp( T value, T low, T high )
{
    const T limited = value < high ? value : high;
    return limited < low ? low : limited;
}

} // namespace Vorl
