#pragma once

namespace Vorl
{

/// The curves that a movement can follow, by the names that data files use.
enum class Interpolation : unsigned
{
    Linear,
    EaseInSine,
    EaseOutSine,
    EaseInOutSine,
    EaseInQuad,
    EaseOutQuad,
    EaseInOutQuad,
    EaseInCubic,
    EaseOutCubic,
    EaseInOutCubic,
    EaseInQuart,
    EaseOutQuart,
    EaseInOutQuart,
    EaseInQuint,
    EaseOutQuint,
    EaseInOutQuint,
    EaseInExpo,
    EaseOutExpo,
    EaseInOutExpo,
    EaseInCirc,
    EaseOutCirc,
    EaseInOutCirc,
    EaseInBack,
    EaseOutBack,
    EaseInOutBack,
    EaseInElastic,
    EaseOutElastic,
    EaseInOutElastic,
    EaseInBounce,
    EaseOutBounce,
    EaseInOutBounce
};

namespace Math
{

/// How far along a movement is when the part `t` of its time, from 0 to 1, has passed. A curve that does not
/// exist is the straight one.
float Ease( float t, Interpolation curve );

} // namespace Math

} // namespace Vorl
