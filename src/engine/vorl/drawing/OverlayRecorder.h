#pragma once

#include <vorl/drawing/FramePlan.h>
#include <vorl/drawing/RenderContext.h>

namespace Vorl
{

/// Records the overlays of a frame, on a context that is executed after those of its views.
class OverlayRecorder
{
public:
    explicit OverlayRecorder( Ogre::RenderBackend& backend );

    /// The frame's GPU memory is mapped. An overlay that fails is reported, and the others are drawn.
    void Record( const FramePlan& plan );

    Ogre::RenderContext& GetContext() const { return m_context.GetRenderSystemContext(); }

private:
    RenderContext m_context;
};

} // namespace Vorl
