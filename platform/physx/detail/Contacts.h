#pragma once

#include "Touch.h"

namespace physx::detail
{

/// The equations of what two bodies do to each other at one point, for up to four pairs side by side.
struct Contacts
{
    /// One direction in which the first body is pushed, and the second back.
    struct Row
    {
        Vectors direction, armA, armB;
        Lanes mass{};  ///< that the two have in this direction together
        Lanes speed{}; ///< that is wanted
        Lanes impulse{};
    };

    /// How much of an impulse the two sides feel. It would take hundreds of rounds until a light body passes on to the
    /// ground what a heavy one on it weighs, and it would be squashed before: so it is taken for heavier there.
    struct Shares
    {
        Lanes a, b;
    };

    /// Makes those of one to four touches, as many as the one with the most has. They begin with the impulses of the
    /// last step.
    static Shares Make(
        std::span<const Touch> touches, std::span<Contacts> contacts, const btContactSolverInfo& info );

    /// Keeps their impulses for the next step.
    static void Store( std::span<const Touch> touches, std::span<const Contacts> contacts );

    Row normal, along, across;
    Lanes friction{};
    Lanes pushMass{};  ///< as in a row, but for pushes, which turn bodies less
    Lanes pushSpeed{}; ///< 0 for none
    Lanes pushImpulse{};
};

} // namespace physx::detail
