#pragma once

#include <vorl/math/Aabb.h>
#include <vorl/math/Radian.h>

namespace Vorl::Math
{

/// The space that a spotlight reaches: from the apex along the axis to the middle of the base.
struct Cone
{
    Vector3 apex;
    Vector3 axis;
    Radian halfAngle;

    /// The angle is the full one, from side to side; one of 0 or less, or of 180 degrees or more, is reported.
    Cone( const Vector3& from, const Vector3& along, Radian angle );

    Aabb GetBounds() const;
};

} // namespace Vorl::Math
