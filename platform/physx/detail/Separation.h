#pragma once

#include "Convex.h"

namespace physx::detail
{

/// How two convex pieces lie to each other.
struct Separation
{
    double gap = 0; ///< negative: the depth
    Vec normal;     ///< leads the first away from the second
    Vec point;      ///< on the second
};

/// None if the cores meet.
std::optional<Separation> FindDistance( const Convex& a, const Convex& b );

/// For pieces whose cores meet.
Separation FindDepth( const Convex& a, const Convex& b );

} // namespace physx::detail
