#pragma once

#include <gtest/gtest.h>

#include <vorl/math/Matrix4.h>

namespace Vorl::Math
{

/// For EXPECT_PRED2: equal but for rounding.
inline bool Near( const Vector3& a, const Vector3& b )
{
    return ( a - b ).Length() < 1e-5f;
}

/// The same rotation; a quaternion and its negative turn alike.
inline bool SameTurn( const Quaternion& a, const Quaternion& b )
{
    return std::abs( std::abs( Dot( a, b ) ) - 1 ) < 1e-6f && std::abs( a.Length() - 1 ) < 1e-6f;
}

inline void PrintTo( const Vector3& v, std::ostream* stream )
{
    *stream << v.x << ' ' << v.y << ' ' << v.z;
}

inline void PrintTo( const Vector4& v, std::ostream* stream )
{
    *stream << v.x << ' ' << v.y << ' ' << v.z << ' ' << v.w;
}

inline void PrintTo( const Quaternion& q, std::ostream* stream )
{
    *stream << q.w << ", " << q.x << ' ' << q.y << ' ' << q.z;
}

} // namespace Vorl::Math
