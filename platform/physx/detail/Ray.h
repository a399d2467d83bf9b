#pragma once

#include "../PxGeometry.h"
#include "../PxQuery.h"
#include "../PxVisitor.h"

namespace physx::detail
{

struct Ray
{
    PxVec3 origin;
    PxVec3 direction;
    float length;

    PxVec3 At( float distance ) const { return origin + direction * distance; }
};

/// Tells exactly where a ray enters a geometry: once for what is solid, for each front that it meets, in any
/// order, for triangle meshes and height fields. Starting inside, it hits at 0, against its direction.
void Raycast( const Ray& ray, const PxGeometryHolder& geometry, const PxTransform& pose,
    PxVisitor<const PxQueryHit&> report );

} // namespace physx::detail
