#pragma once

#include <vorl/base/SmallVector.h>
#include <vorl/math/Vector3.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

class AudioSource;
class DistanceCurve;

/// A place in the world, and the sources that sound there. The device drops those that have stopped.
struct AudioEmitter
{
    Math::Vector3 position;
    SmallVector<SharedPtr<AudioSource>, 1> sources;
    const DistanceCurve* distanceCurve = nullptr; ///< null for the device's default
    bool released = false;                        ///< the device forgets it once it has no source
};

} // namespace Vorl
