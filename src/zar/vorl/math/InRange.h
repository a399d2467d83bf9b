#pragma once

namespace Vorl::Math
{

constexpr bool InRange( float value, float low, float high )
{
    return value >= low && value <= high;
}

} // namespace Vorl::Math
