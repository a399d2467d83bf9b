#pragma once

#include "../PxGeometry.h"
#include "../PxQuery.h"
#include "../PxVisitor.h"

namespace physx::detail
{

struct Ray
{
    Ray( const PxVec3& origin, const PxVec3& direction, float length )
        : origin( origin )
        , direction( direction )
        , length( std::min( length, PxMaxExtent ) )
        , inverse{ Invert( direction.x ), Invert( direction.y ), Invert( direction.z ) }
    {
    }

    PxVec3 At( float distance ) const { return origin + direction * distance; }

    /// The distances at which it enters and leaves a box; the first is the greater if it passes by.
    std::pair<float, float> Clip( const PxBounds3& box ) const
    {
        const PxVec3 a = ( box.minimum - origin ).multiply( inverse ),
                     b = ( box.maximum - origin ).multiply( inverse );
        return {
            std::max( a.minimum( b ).maxElement(), 0.f ), std::min( a.maximum( b ).minElement(), length ) };
    }

    /// Whether a box of these half extents, moved along the ray, meets the other.
    bool Meets( const PxBounds3& box, const PxVec3& extents ) const
    {
        const auto [enter, leave] = Clip( { box.minimum - extents, box.maximum + extents } );
        return enter <= leave;
    }

    PxVec3 origin;
    PxVec3 direction;
    float length;
    PxVec3 inverse;

private:
    /// Never infinite, which times 0 would be no number.
    static float Invert( float value ) { return std::abs( value ) > 1e-20f ? 1 / value : 1e20f; }
};

/// Tells exactly where a ray enters a geometry: once for what is solid, for each front that it meets, in any
/// order, for triangle meshes and height fields. Starting inside, it hits at 0, against its direction.
void Raycast( const Ray& ray, const PxGeometryHolder& geometry, const PxTransform& pose,
    PxVisitor<const PxQueryHit&> report );

} // namespace physx::detail
