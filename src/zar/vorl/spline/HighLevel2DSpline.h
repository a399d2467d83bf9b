#pragma once

#include <vorl/base/ArrayView.h>
#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>
#include <vorl/math/Vector2.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

/// A curve in the plane that is edited as a list of points and asked by its first coordinate, for example
/// the response of something over time.
class HighLevel2DSpline : public SelfAware<HighLevel2DSpline>
{
public:
    /// Goes through these points from now on; an empty list changes nothing.
    virtual void SetPoints( ArrayView<const Math::Vector2> points ) = 0;

    /// The point where the curve is at `x`: the first one before its start, none past its end.
    virtual Optional<Math::Vector2> Evaluate( float x ) const = 0;

    /// How far the curve reaches along x.
    virtual float GetLength() const = 0;

    static void Describe( auto& ) {}
};

/// What a data file says of a curve.
struct HighLevel2DSplineDef
{
    Vector<Math::Vector2> points;
    std::int16_t type = 0;

    static void Describe( auto& type )
    {
        type.Field( "points", &HighLevel2DSplineDef::points );
        type.Field( "type", &HighLevel2DSplineDef::type );
    }
};

} // namespace Vorl
