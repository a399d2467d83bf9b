#pragma once

#include <vorl/math/Frustum.h>
#include <vorl/math/Quaternion.h>
#include <vorl/math/Vector4.h>
#include <vorl/reflection/SelfAwareType.h>

/// Shapes that are drawn for inspection, with the colours that fill and outline them. See DebugRenderableInjector.
namespace Vorl
{

enum PrimitiveType : std::int32_t
{
    PRIMITIVE_NONE,
    PRIMITIVE_BOX,
    PRIMITIVE_SPHERE,
    PRIMITIVE_LINE,
    PRIMITIVE_CONE,
    PRIMITIVE_FRUSTUM,
    PRIMITIVE_CYLINDER,
    PRIMITIVE_TRIANGLE
};

struct Primitive : SelfAware<Primitive>
{
    PrimitiveType type = PRIMITIVE_NONE;

    static void Describe( TypeBuilder<Primitive>& type );
};

/// The base of a shape, which tells its kind.
template<class Shape, PrimitiveType cType>
struct PrimitiveOf : SelfAware<Shape, Primitive>
{
    PrimitiveOf() { this->type = cType; }
};

struct BoxPrimitive : PrimitiveOf<BoxPrimitive, PRIMITIVE_BOX>
{
    Math::Vector4 solidColor;
    Math::Vector4 lineColor;
    Math::Vector3 position;
    Math::Quaternion orient;
    Math::Vector3 extent;

    static void Describe( TypeBuilder<BoxPrimitive>& type );
};

struct SpherePrimitive : PrimitiveOf<SpherePrimitive, PRIMITIVE_SPHERE>
{
    Math::Vector3 position;
    Math::Vector4 solidColor;
    Math::Vector4 lineColor;
    float radius = 0;

    static void Describe( TypeBuilder<SpherePrimitive>& type );
};

struct LinePrimitive : PrimitiveOf<LinePrimitive, PRIMITIVE_LINE>
{
    Math::Vector4 lineColor;
    Math::Vector3 p1;
    Math::Vector3 p2;

    static void Describe( TypeBuilder<LinePrimitive>& type );
};

struct ConePrimitive : PrimitiveOf<ConePrimitive, PRIMITIVE_CONE>
{
    Math::Vector3 apex;
    Math::Vector3 axis;
    float angle = 0;
    Math::Vector4 solidColor;
    Math::Vector4 lineColor;

    static void Describe( TypeBuilder<ConePrimitive>& type );
};

struct FrustumPrimitive : PrimitiveOf<FrustumPrimitive, PRIMITIVE_FRUSTUM>
{
    Math::Frustum frustum;
    Math::Vector4 solidColor;
    Math::Vector4 lineColor;

    static void Describe( TypeBuilder<FrustumPrimitive>& type );
};

struct CylinderPrimitive : PrimitiveOf<CylinderPrimitive, PRIMITIVE_CYLINDER>
{
    Math::Vector3 position;
    Math::Vector3 axis;
    float radius = 0;
    float height = 0;
    Math::Vector4 solidColor;
    Math::Vector4 lineColor;

    static void Describe( TypeBuilder<CylinderPrimitive>& type );
};

struct TrianglePrimitive : PrimitiveOf<TrianglePrimitive, PRIMITIVE_TRIANGLE>
{
    Math::Vector4 lineColor;
    Math::Vector4 solidColor;
    Math::Vector3 p1;
    Math::Vector3 p2;
    Math::Vector3 p3;

    static void Describe( TypeBuilder<TrianglePrimitive>& type );
};

} // namespace Vorl
