#pragma once

#include <vorl/scene/RenderableFunctionTable.h>

namespace Vorl
{

class FrameTlasBuildContext;

inline constexpr RenderableType cTracedKinds[] = { RT_MESH, RT_CUSTOM };

/// The steps of one of these kinds while rays are traced. They call the kind's own, also for what no view sees; they
/// flag what rays see and what they see move, and give the context its nodes. Only the render side uses the context.
SharedPtr<RenderableFrameSteps> MakeRaytracingSteps(
    RenderableFunctionTable& kind, FrameTlasBuildContext& context );

} // namespace Vorl
