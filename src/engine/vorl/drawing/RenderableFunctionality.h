#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/memory/UniquePtr.h>

namespace Ogre
{
class AccelerationStructure;
class RenderBackend;
} // namespace Ogre

namespace Vorl
{

class GraphicsScene;

/// What a frame does beside drawing its views; this one, "default", does nothing. All of it is called on the thread
/// that draws.
class RenderableFunctionality
{
public:
    virtual ~RenderableFunctionality() = default;

    /// The GPU memory is mapped; commands and preparation follow.
    virtual void FrameStart() {}

    /// All is prepared: it records what it has to.
    virtual void FrameEnd() {}

    /// The memory is unmapped; the views follow.
    virtual void Execute() {}

    /// That of the last frame, or null.
    virtual Ogre::AccelerationStructure* GetTopLevelStructure() const { return nullptr; }
};

using FunctionalityFactory = UniquePtr<RenderableFunctionality> ( * )(
    Ogre::RenderBackend& backend, GraphicsScene& scene );

/// For "default" and "raytracing". Null, after a report, for another name and for what the card cannot do.
FunctionalityFactory FindFunctionality( UtfStringView name, const Ogre::RenderBackend& backend );

} // namespace Vorl
