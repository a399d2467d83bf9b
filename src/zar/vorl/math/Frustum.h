#pragma once

#include <vorl/math/Plane.h>

namespace Vorl::Math
{

/// The space that a camera sees: where no plane's signed value is negative.
struct Frustum
{
    static constexpr unsigned PLANE_COUNT = 6;

    Plane planes[PLANE_COUNT];

    /// The plane of an index; one out of range is reported and thrown.
    Plane& GetPlane( unsigned idx );

    const Plane& GetPlane( unsigned idx ) const { return const_cast<Frustum*>( this )->GetPlane( idx ); }

    /// Moves every plane outwards, by world units where the normals have length 1.
    void AddMargin( float margin )
    {
        for ( Plane& plane : planes )
            plane.d += margin;
    }

    constexpr bool operator==( const Frustum& ) const = default;
};

} // namespace Vorl::Math
