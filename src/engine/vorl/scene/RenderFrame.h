#pragma once

#include <vorl/scene/GraphicsScene.h>

namespace Vorl
{

/// One picture's worth of a scene: for each view what is seen, with finished matrices.
///
///     for ( const CameraSceneInfo& camera : frame.cameras )
///         for ( const VisibleRecord& record : camera.visible )
///             if ( record.type == RT_MESH )
///                 Draw( camera.view, FlatMeshRenderable::Of( *record.node ) );
///
/// Its memory, with the matrices and constants in it, stays until the next frame is done. The renderables, meshes and
/// materials that it points to may be gone as soon as it is done itself.
struct RenderFrame
{
    Vector<CameraSceneInfo>
        cameras; ///< ordered by name; they, their lights and their shadow views are blended
    RenderableFrameNodeMemory nodes; ///< all that has been prepared, by kind, seen or not
    FogParams fog;
    GlobalTextures textures;
    FrameTimes times;  ///< of the moment that it shows
    float seconds = 0; ///< since the last frame
    FrameBlendInfo blend;
    std::uint64_t number = 0; ///< 1 for the first

    /// For what drawing needs, from any thread.
    ConcurrentPageAllocator& GetMemory() { return nodes.GetArena(); }
};

/// Who draws the frames of a GraphicsFrameDriver. Both are called once a frame, on the thread that drives.
class RenderFrameListener
{
public:
    /// Before the commands of new states run.
    virtual void FrameStart() {}

    /// All is prepared. Before the first state the frame is empty.
    virtual void FrameEnd( RenderFrame& frame ) = 0;

protected:
    ~RenderFrameListener() = default;
};

} // namespace Vorl
