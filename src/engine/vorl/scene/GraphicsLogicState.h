#pragma once

#include <chrono>

#include <vorl/concurrent/CommandList.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/scene/CameraSceneInfo.h>
#include <vorl/scene/RenderableFrameNodeMemory.h>

namespace Vorl
{

class GraphicsScene;
class Resource;

/// The two clocks of a scene: the sums of all frame steps, and of all logic steps.
struct FrameTimes
{
    std::chrono::nanoseconds graphics{};
    std::chrono::nanoseconds logic{};

    bool operator==( const FrameTimes& ) const = default;
};

/// All that the render side learns of one update of a world. One side at a time has it.
class GraphicsLogicState
{
public:
    int index = 0; ///< its place among the scene's states
    FrameTimes timesBefore;
    FrameTimes timesAfter;           ///< with the steps of its update
    Vector<CameraSceneInfo> cameras; ///< ordered by name
    RenderableFrameNodeMemory nodes;
    CommandList<GraphicsScene> commands;

    /// Holds what the states before may still point to, until this one is filled again. From any thread of the
    /// logic side.
    void Keep( std::shared_ptr<const void> object );

    /// Keep for a material that has been replaced, whose end is logged.
    void KeepMaterial( SharedPtr<Resource> material ) { m_keptMaterials.push_back( std::move( material ) ); }

    void ReleaseKept();

private:
    std::mutex m_keepMutex;
    Vector<std::shared_ptr<const void>> m_kept;
    Vector<SharedPtr<Resource>> m_keptMaterials;
};

} // namespace Vorl
