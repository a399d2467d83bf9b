#pragma once

#include "../PxShape.h"

#include <vector>

class btCollisionShape;

namespace physx::detail
{

/// The sphere that is swept for a fast shape, in shares of its inner radius: so small that the shape has a contact
/// where the sphere stops.
constexpr float cSweptRadius = 0.8f;

/// A shape as Bullet simulates it.
struct BodyShape
{
    explicit BodyShape( const PxShapeDesc& desc );

    /// On a longer way in one step it may pass things.
    float GetSlowWay() const { return innerRadius / 2; }

    bool IsRound() const { return corners.empty(); }

    std::shared_ptr<btCollisionShape> shape; ///< with its centre of mass at its origin
    PxTransform pose;                        ///< of that, in the frame of the actor
    float volume = 0;
    float innerRadius = 0;       ///< of a sphere around its origin that it holds
    float outerRadius = 0;       ///< of one that holds all corners
    std::vector<PxVec3> corners; ///< where it reaches out farthest, around its origin; none if it is round
};

} // namespace physx::detail
