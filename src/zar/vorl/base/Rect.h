#pragma once

#include <vorl/report/Report.h>

namespace Vorl
{

/// A rectangle by its corner and its size. A negative size is reported and kept.
struct Rect
{
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;

    Rect() = default;

    Rect( float left, float top, float width, float height )
        : x( left )
        , y( top )
        , width( width )
        , height( height )
    {
        VORL_ASSERT( width >= 0 && height >= 0 );
    }

    bool operator==( const Rect& ) const = default;
};

} // namespace Vorl
