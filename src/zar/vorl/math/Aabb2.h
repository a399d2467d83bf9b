#pragma once

#include <limits>

#include <vorl/math/Vector2.h>

namespace Vorl::Math
{

/// A rectangle in the plane, from corner to corner. A new one is empty.
struct Aabb2
{
    Vector2 min{ std::numeric_limits<float>::max() };
    Vector2 max{ -11111 };

    constexpr bool operator==( const Aabb2& ) const = default;
};

} // namespace Vorl::Math
