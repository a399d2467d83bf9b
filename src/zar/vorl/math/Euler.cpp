#include <vorl/math/Euler.h>

#include <vorl/math/Quaternion.h>

namespace Vorl::Math
{

Matrix3 Euler::ToRotationMatrix() const
{
    Matrix3 rotation;
    for ( int i = 0; i < 3; ++i )
    {
        const Vector3 axis( axes[i] == 0, axes[i] == 1, axes[i] == 2 );
        rotation = rotation * Quaternion::FromAxis( axis, angles[i] ).ToRotationMatrix();
    }
    return rotation;
}

} // namespace Vorl::Math
