#pragma once

#include <cstdint>

#include <vorl/math/Matrix3.h>
#include <vorl/math/Radian.h>

namespace Vorl::Math
{

/// A rotation by three angles, each about an axis of its own: 0 for x, 1 for y, 2 for z. The last one turns
/// first.
struct Euler
{
    Radian angles[3];
    std::uint32_t axes[3] = { 0, 1, 2 };

    Matrix3 ToRotationMatrix() const;
};

} // namespace Vorl::Math
