#pragma once

#include <optional>

#include <vorl/sound/AudioListener.h>

namespace Vorl
{

struct SoundDef;

/// Who listens in a world, and how far they hear: up to `sound_max_distance`, or as far as a sound itself reaches where
/// that is less.
struct Earshot
{
    /// To the nearest listener. A sound without a place is at all of them.
    float GetDistance( const std::optional<Math::Vector3>& position ) const;

    bool Reaches( const SoundDef& definition, float distance ) const;

    AudioListeners listeners;
    bool isEndless = true;
};

} // namespace Vorl
