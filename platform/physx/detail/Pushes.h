#pragma once

#include "Body.h"
#include "QueryTree.h"

namespace physx::detail
{

class World;

// What is moved by hand may go over a body in one step, so that no contact tells.

/// After a step: answers those over whom something may have gone that is moved by hand, and notes what in them.
std::vector<Body*> FindPushed( World& world, std::span<Body* const> steered );

/// From where a solid of a body would be in a pose to the near side of the first pusher that has gone over its centre:
/// along that, if it slides, or to where they met. Then it tells which way that faces.
PxVec3 FindWayBack( const QueryTree& tree, const Body& body, const BodyShape& solid, const PxTransform& pose,
    bool slides, PxVec3& normal );

} // namespace physx::detail
