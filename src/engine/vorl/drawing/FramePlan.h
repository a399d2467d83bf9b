#pragma once

#include <contrib/ogre/material/AutoParamDataSource.h>
#include <contrib/ogre/render/RenderContext.h>
#include <vorl/drawing/Overlay.h>
#include <vorl/drawing/ViewSetup.h>
#include <vorl/scene/RenderFrame.h>

namespace Vorl
{

/// What the program has said of the views, and what one frame leaves for the next.
struct DrawingSetup
{
    FlatMap<IdString, ViewSetup> views;
    Vector<std::pair<Ogre::DrawTarget*, Overlay*>> overlays; ///< one for a target
    DrawTables::Textures commonTextures;
    DrawHistory history;
    bool bindsAtOffsets = true;
};

/// One view that a frame draws.
struct PlannedView
{
    const GraphicsCamera* camera;
    const ViewSetup* setup;
    CameraValues values;
    std::span<const Light> lights;
    std::size_t shadowCount = 0; ///< so many views before a camera's are its shadows

    // Of a shadow.
    int surface = Ogre::RenderContext::cAllViews;
    bool isPlaced = true;     ///< else it is only cleared
    Ogre::TexturePtr texture; ///< that it is drawn into; not owned

    bool IsShadow() const { return surface != Ogre::RenderContext::cAllViews; }
};

/// The views of a frame in the order in which they are executed, and all that their recordings share.
struct FramePlan
{
    /// Views that have not been set up are left out.
    void Make( RenderFrame& frame, const DrawingSetup& drawingSetup );

    const DrawingSetup* setup = nullptr;
    ConcurrentPageAllocator* memory = nullptr;
    FrameValues values;
    FlatMap<IdString, Ogre::TexturePtr> sharedTextures;
    std::vector<PlannedView> views;
};

} // namespace Vorl
