#pragma once

#include <vorl/math/Random.h>

namespace ParticleCore
{

/// A number that is fixed, or drawn anew each time. Files have "3" or "3 6".
struct Range
{
    float min = 0;
    float max = min;

    bool isFixed() const { return min == max; }

    float draw() const { return isFixed() ? min : Vorl::RandomFloat( min, max ); }

    static void Describe( auto& type )
    {
        type.Field( "min", &Range::min );
        type.Field( "max", &Range::max );
    }
};

} // namespace ParticleCore
