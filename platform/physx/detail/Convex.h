#pragma once

#include "../PxQuery.h"

#include <array>
#include <optional>

/// Overlaps and sweeps of two convex pieces. They reckon in doubles: with Bullet's floats one sweep in a hundred
/// is off, and a character makes hundreds a second.
namespace physx::detail
{

using Vec = PxVector3<double>;

/// A core, and all within `radius` of it. The core is the hull of `points`, or without any the cube from -1 to 1,
/// laid along `axes` at `origin`.
struct Convex
{
    enum class Kind
    {
        Solid,
        Triangle, ///< only its front is there
        HalfSpace ///< the only way out is through its front
    };

    Vec origin;
    std::array<Vec, 3> axes;
    std::span<const PxVec3> points;
    double radius = 0;
    Kind kind = Kind::Solid;
    Vec front;

    /// The point of the core that lies farthest in a direction.
    Vec Support( const Vec& direction ) const;
    PxBounds3 GetBounds() const;
};

bool Overlap( const Convex& a, const Convex& b );

/// Where `mover` first meets `obstacle`. Starting inside, it tells the depth and the way out; `entering` is
/// PxHitFlag::eENTERING.
std::optional<PxQueryHit> Sweep(
    Convex mover, const Vec& direction, double distance, const Convex& obstacle, bool entering );

} // namespace physx::detail
