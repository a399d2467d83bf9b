#pragma once

#include "Body.h"
#include "QueryTree.h"

namespace physx::detail
{

class World;

// What is moved by hand may go over a body in one step, so that no contact tells.

/// How far from a wall the centre of a body is kept, so that the next way does not begin behind it.
constexpr float cKeptInside = 1e-3f;

/// After a step: answers those over whom something may have gone that is moved by hand, and notes what in them.
std::vector<Body*> FindPushed( World& world, std::span<Body* const> steered );

/// From where a point of a body is to the near side of the first of its pushers that has gone over it: along that, if it
/// slides, or to where they met. Then it tells which way that faces.
PxVec3 FindWayBack( const QueryTree& tree, const Body& body, const PxVec3& from, const PxVec3& to,
    bool slides, PxVec3& normal );

} // namespace physx::detail
