#pragma once

#include <vorl/base/Timer.h>
#include <vorl/math/Ease.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// Takes a number from one value to another over some time, along a curve.
struct FloatInterpolator
{
    Timer timer;
    Interpolation mode;
    float current;
    float start;
    float end;

    FloatInterpolator( float from, float to, float duration, Interpolation curve );

    /// Lets time pass and tells the new value. It stays at the end while the timer runs on.
    float Update( float dt );

    float GetCurrent() const { return current; }

    static void Describe( TypeBuilder<FloatInterpolator>& type );
};

} // namespace Vorl
