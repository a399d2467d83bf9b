#pragma once

#include "Body.h"
#include "Vectors.h"

class btPersistentManifold;
struct btContactSolverInfo;

namespace physx::detail
{

/// How a body moves while its contacts are solved.
struct alignas( 64 ) Motion
{
    Motion() = default;

    /// With the speed that gravity and its own spin give it in this step.
    Motion( const Body& body, const btVector3& gravity, float seconds );

    void Store( Body& body, const btContactSolverInfo& info ) const;

    Lanes linear{};       ///< and the inverse mass
    Lanes spin{};         ///< in the measure of `Body::ToSpin`
    Lanes push{}, turn{}; ///< takes it out of what it is deep in, and is forgotten after the step
};

/// Two bodies that touch each other.
struct Touch
{
    Touch() = default;

    /// `part` tells the manifolds of two bodies apart: one corner may touch two shapes at the same point.
    Touch( btPersistentManifold& contacts, std::uint32_t part );

    btPersistentManifold* manifold = nullptr;
    std::uint64_t order = 0; ///< in which the touches of an island are solved
    std::uint32_t a = 0;     ///< the number of its motion; all that has no mass to move shares the first one
    std::uint32_t b = 0;
    std::uint32_t contactCount = 0;
    bool isDriven = false;    ///< one of them is moved by hand
    bool isCarried = false;   ///< one takes the other along
    bool isKinematic = false; ///< or was, and may still press the other
};

} // namespace physx::detail
