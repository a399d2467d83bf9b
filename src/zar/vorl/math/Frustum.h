#pragma once

#include <algorithm>

#include <vorl/math/Plane.h>
#include <vorl/math/Sphere.h>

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

    /// Whether no plane has the whole box behind it. Near an edge that can hold for a box outside as well.
    bool CanSee( const Aabb& box ) const
    {
        return std::ranges::none_of( planes, [&]( const Plane& plane ) { return plane.GetSide( box ) < 0; } );
    }

    /// Whether no plane has the whole sphere behind it; the planes' normals have length 1.
    constexpr bool CanSee( const Sphere& sphere ) const
    {
        return std::ranges::all_of( planes,
            [&]( const Plane& plane ) { return plane.GetSignedValue( sphere.center ) >= -sphere.r; } );
    }

    constexpr bool operator==( const Frustum& ) const = default;
};

} // namespace Vorl::Math
