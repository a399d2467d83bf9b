#include <vorl/scene/DebugPrimitives.h>

#include <vorl/reflection/TypeBuilder.h>

namespace Vorl
{

/// The base and the colours, for the shapes that store them first.
template<class Shape>
static void DescribeColors( TypeBuilder<Shape>& type )
{
    type.template Base<Primitive>().RestIsRunTime();
    type.Field( "solidColor", &Shape::solidColor );
    type.Field( "lineColor", &Shape::lineColor );
}

void Primitive::Describe( TypeBuilder<Primitive>& type )
{
    type.FieldAs<int>( "type", &Primitive::type );
}

void BoxPrimitive::Describe( TypeBuilder<BoxPrimitive>& type )
{
    DescribeColors( type );
    type.Field( "position", &BoxPrimitive::position );
    type.Field( "orient", &BoxPrimitive::orient );
    type.Field( "extent", &BoxPrimitive::extent );
}

void SpherePrimitive::Describe( TypeBuilder<SpherePrimitive>& type )
{
    DescribeColors( type );
    type.Field( "position", &SpherePrimitive::position );
}

void LinePrimitive::Describe( TypeBuilder<LinePrimitive>& type )
{
    type.Base<Primitive>();
    type.Field( "lineColor", &LinePrimitive::lineColor );
    type.Field( "p1", &LinePrimitive::p1 );
    type.Field( "p2", &LinePrimitive::p2 );
}

void ConePrimitive::Describe( TypeBuilder<ConePrimitive>& type )
{
    DescribeColors( type );
}

void FrustumPrimitive::Describe( TypeBuilder<FrustumPrimitive>& type )
{
    DescribeColors( type );
}

void CylinderPrimitive::Describe( TypeBuilder<CylinderPrimitive>& type )
{
    DescribeColors( type );
}

void TrianglePrimitive::Describe( TypeBuilder<TrianglePrimitive>& type )
{
    type.Base<Primitive>();
    type.Field( "lineColor", &TrianglePrimitive::lineColor );
    type.Field( "solidColor", &TrianglePrimitive::solidColor );
    type.Field( "p1", &TrianglePrimitive::p1 );
    type.Field( "p2", &TrianglePrimitive::p2 );
    type.Field( "p3", &TrianglePrimitive::p3 );
}

static const bool s_filed = FileTypes<Primitive, BoxPrimitive, SpherePrimitive, LinePrimitive, ConePrimitive,
    FrustumPrimitive, CylinderPrimitive, TrianglePrimitive>();

} // namespace Vorl
