#pragma once

#include <cstddef>

namespace Vorl
{

/// What the configuration variables "decal_..." say at the moment. None of the numbers is negative.
struct DecalSettings
{
    bool debug;                      ///< rays and new decals are drawn as lines
    std::size_t lastProtectedNumber; ///< one more than so many of the newest decals are remembered
    std::size_t maxCount;            ///< of the decals outside the group "unlimited"
    float maxDistance;               ///< times a decal's diagonal: nearer than that, another one overlaps it
    float removeTime;                ///< the seconds of fading in, and of fading out
};

DecalSettings GetDecalSettings();

} // namespace Vorl
