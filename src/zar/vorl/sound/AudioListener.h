#pragma once

#include <vorl/base/SmallVector.h>
#include <vorl/math/Quaternion.h>

namespace Vorl
{

/// A pair of ears. Unturned, they look along X and have Z on their right.
struct AudioListener
{
    Math::Vector3 position;
    Math::Quaternion orientation;
};

using AudioListeners = SmallVector<AudioListener, 2>;

/// How near to a listener sounds lose their direction.
struct AudioNearField
{
    float innerRadius = 1; ///< within it they are the same on all speakers
    float outerRadius = 5; ///< from it on they are panned fully
};

} // namespace Vorl
