#pragma once

#include <vorl/base/Vector.h>
#include <vorl/math/Transform.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// A cubic curve between two places. The handles are offsets from their end points. Its parameter runs from 0
/// to 1, but not at an even speed: FindParameter leads from a distance to it.
struct TransformBezierCurve
{
    Math::Transform start_point;
    Math::Vector3 start_handle;
    Math::Transform end_point;
    Math::Vector3 end_handle;

    Math::Vector3 GetPosition( float t ) const;

    /// Where the curve leads there, with length 1; zero for one that leads nowhere.
    Math::Vector3 GetDirection( float t ) const;

    /// Of the part up to a parameter.
    float GetLength( float t = 1 ) const;

    /// The parameter at a distance from the start. A good guess saves time.
    float FindParameter( float distance, float guess = 0.5f ) const;

    static void Describe( TypeBuilder<TransformBezierCurve>& type );
};

/// Curves, one after the other.
struct TransformBezierPath
{
    Vector<TransformBezierCurve> curves;

    static void Describe( TypeBuilder<TransformBezierPath>& type );
};

} // namespace Vorl
