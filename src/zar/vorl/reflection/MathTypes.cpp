#include <vorl/math/Aabb.h>
#include <vorl/math/Aabb2.h>
#include <vorl/math/Ease.h>
#include <vorl/math/Frustum.h>
#include <vorl/math/HollowSphere.h>
#include <vorl/math/Matrix4.h>
#include <vorl/math/Random.h>
#include <vorl/math/Ray.h>
#include <vorl/math/Transform.h>
#include <vorl/reflection/Explain.h>
#include <vorl/reflection/TypeBuilder.h>

// Boxes, frusta, matrices, bit sets and random generators have no fields: the serialization module knows
// their form in files.

namespace Vorl
{

namespace Math
{

static void Describe( TypeBuilder<Vector2>& type )
{
    type.Field( "x", &Vector2::x );
    type.Field( "y", &Vector2::y );
}

static void Describe( TypeBuilder<Vector3>& type )
{
    type.Field( "x", &Vector3::x );
    type.Field( "y", &Vector3::y );
    type.Field( "z", &Vector3::z );
}

static void Describe( TypeBuilder<Vector4>& type )
{
    type.Field( "x", &Vector4::x );
    type.Field( "y", &Vector4::y );
    type.Field( "z", &Vector4::z );
    type.Field( "w", &Vector4::w );
}

static void Describe( TypeBuilder<Quaternion>& type )
{
    Explain( type,
        "A turn about an axis: `w` is the cosine of half the angle, and the others are the axis times its "
        "sine. A quarter turn to the left is `w 0.7071 y 0.7071`, one upwards `w 0.7071 z 0.7071`." );
    type.Field( "w", &Quaternion::w );
    type.Field( "x", &Quaternion::x );
    type.Field( "y", &Quaternion::y );
    type.Field( "z", &Quaternion::z );
}

static void Describe( TypeBuilder<Aabb>& type )
{
    type.CompareWhole();
}

static void Describe( TypeBuilder<Aabb2>& type )
{
    type.CompareWhole();
}

static void Describe( TypeBuilder<Matrix4>& type )
{
    type.CompareWhole();
}

static void Describe( TypeBuilder<Frustum>& type )
{
    type.CompareWhole();
}

static void Describe( TypeBuilder<Plane>& type )
{
    type.Field( "normal", &Plane::normal );
    type.Field( "d", &Plane::d );
}

static void Describe( TypeBuilder<Ray>& type )
{
    type.Field( "p0", &Ray::p0 );
    type.Field( "d", &Ray::d );
}

static void Describe( TypeBuilder<Sphere>& type )
{
    type.Field( "r", &Sphere::r );
    type.Field( "center", &Sphere::center );
}

static void Describe( TypeBuilder<HollowSphere>& type )
{
    type.Field( "r_min", &HollowSphere::rMin );
    type.Field( "r_max", &HollowSphere::rMax );
    type.Field( "center", &HollowSphere::center );
}

static void Describe( TypeBuilder<Transform>& type )
{
    constexpr int cSpatial = 5;
    type.Field( "position", &Transform::position )
        .Attribute<DisplayOrderAttribute>( 0 )
        .Attribute<SemanticAttribute>( cSpatial );
    type.Field( "orientation", &Transform::orientation ).Attribute<DisplayOrderAttribute>( 1 );
    type.Field( "scale", &Transform::scale )
        .Attribute<DisplayOrderAttribute>( 2 )
        .Attribute<SemanticAttribute>( cSpatial )
        .Attribute<ConstraintWithRangeAttribute>( 0.01, std::nullopt, 0.05, 1.0 );
}

static void Describe( TypeBuilder<Degree>& type )
{
    type.Field( "degree", &Degree::degree );
}

static void Describe( TypeBuilder<Radian>& type )
{
    type.Field( "radian", &Radian::radian );
}

} // namespace Math

static void Describe( TypeBuilder<Interpolation>& type )
{
    type.ValuesUpTo<Interpolation::EaseInOutBounce>();
}

static void Describe( TypeBuilder<std::bitset<8>>& type )
{
    type.CompareWhole();
}

static void Describe( TypeBuilder<Random>& ) {}

static const bool s_filed = FileTypes<Math::Vector2, Math::Vector3, Math::Vector4, Math::Quaternion,
    Math::Aabb, Math::Aabb2, Math::Matrix4, Math::Frustum, Math::Plane, Math::Ray, Math::Sphere,
    Math::HollowSphere, Math::Transform, Math::Degree, Math::Radian, std::bitset<8>, Interpolation, Random>();

} // namespace Vorl
