#include <vorl/math/Matrix4.h>

namespace Vorl::Math
{

Matrix4 Matrix4::MakeTransform( const Quaternion& orientation, const Vector3& position, const Vector3& scale )
{
    const Matrix3 rotation = orientation.ToRotationMatrix();
    const auto row = [&]( const Vector3& turned, float moved )
    { return Vector4( turned.x * scale.x, turned.y * scale.y, turned.z * scale.z, moved ); };
    return { { row( rotation.rows[0], position.x ), row( rotation.rows[1], position.y ),
        row( rotation.rows[2], position.z ), { 0, 0, 0, 1 } } };
}

} // namespace Vorl::Math
