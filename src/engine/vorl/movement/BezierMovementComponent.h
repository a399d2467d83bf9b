#pragma once

#include <vorl/movement/BezierPath.h>

namespace Vorl
{

/// Takes an entity along a path that lies in the space of its parent, at an even speed. BezierMovementSystem
/// does that while it is `moving`. A position beyond the end of the path is reported and counts as the end.
struct BezierMovementComponent
{
    std::uint64_t current_curve_idx = 0;
    Vector<float> curve_length; ///< filled on the way
    TransformBezierPath bezier_path;
    float speed = 0;
    float max_speed = 0;            ///< no limit unless above 0
    float start_speed = 0;          ///< only kept
    float current_curve_interp = 0; ///< the curve's parameter; it follows the distance
    float current_curve_distance = 0;
    bool moving = false;
    bool looped = false;
    bool calculate_dir = false; ///< looks along the path, in place of the orientations of its points

    /// Goes on along the path and puts the transform there. At the end `moving` becomes false.
    void Advance( Math::Transform& local, float dt );

    static void Describe( TypeBuilder<BezierMovementComponent>& type );
};

} // namespace Vorl
