#pragma once

#include <vorl/math/Matrix4.h>
#include <vorl/math/Transform.h>

namespace Vorl::Math
{

/// The matrix that does to points what the transform does.
inline Matrix4 ToMatrix( const Transform& transform )
{
    return Matrix4::MakeTransform( transform.orientation, transform.position, transform.scale );
}

} // namespace Vorl::Math
