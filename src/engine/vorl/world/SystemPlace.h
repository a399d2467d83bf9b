#pragma once

#include <cstdint>

namespace Vorl
{

/// The turns of a frame. World::AddSystem sorts by them, so that whoever fills a world needs not know who works with
/// whose results. A system of a game names one of these too, or none.
enum class SystemPlace : std::uint8_t
{
    BehindLast, ///< behind the system that was added before it
    Events,     ///< what has been sent arrives

    // What is wanted
    Actions,
    Decisions,

    // What moves
    Movements,
    Affectors,
    Physics,
    Characters,

    // Where everything is, bones included
    Transforms,

    // What follows from that
    Bounds,
    Triggers,
    LifeTimes,
    Effects,
    Decals,
    Dissolving,

    // What is heard and seen
    Hearing,
    Sounds,
    Visibility,
    Interface,
    Graphics
};

} // namespace Vorl
