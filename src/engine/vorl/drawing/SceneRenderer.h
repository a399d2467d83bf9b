#pragma once

#include <mutex>

#include <vorl/drawing/FramePlan.h>
#include <vorl/drawing/RenderableFunctionality.h>

namespace Vorl
{

class FrameRecorder;
class OverlayRecorder;

/// Turns the frames of a scene into work for the graphics card, and shows the windows that it has drawn into.
///
///     SceneRenderer renderer( backend, scene );
///     renderer.SetView( "main", { .target = &window } );
///     renderer.SetView( "shadow_main", { .target = shadowMaps, .clearColour = Ogre::ColourValue::White } );
///     GraphicsFrameDriver driver( scene, renderer );
///
/// There is one at a time. It goes after its driver, and before the render system shuts down: with it go its contexts,
/// the frame's GPU memory and the buffers of the scene's renderables. Any thread may set it up; that waits for a
/// recording that is under way.
class SceneRenderer final : public RenderFrameListener
{
public:
    SceneRenderer( Ogre::RenderBackend& backend, SharedPtr<GraphicsScene> scene );
    ~SceneRenderer();

    /// The id of a camera's view is its name; see ShadowViewName for those of shadows. The target has to live until
    /// the view is removed. One without a target is reported.
    void SetView( IdString viewId, ViewSetup setup );
    void RemoveView( IdString viewId );

    /// Has it drawn over the views of a target in each frame; on black, in those where no view is drawn there. Both
    /// have to live until it is removed. A second one for a target is reported and left out.
    void AddOverlay( Ogre::DrawTarget& target, Overlay& overlay );
    void RemoveOverlay( const Overlay& overlay );

    /// For all views, where neither a unit nor the view has one. Null takes it away.
    void SetCommonTexture( std::size_t unit, Ogre::TexturePtr texture );

    /// After how many vertical blanks windows are shown.
    void SetSyncInterval( std::uint8_t interval ) { m_syncInterval = interval; }

    /// "default" or "raytracing", from the next frame on. What cannot be had is reported, and changes nothing.
    bool SetFunctionality( UtfStringView name );

    /// What the last frame has built for rays, or null. For the thread that draws.
    Ogre::AccelerationStructure* GetTopLevelStructure() const
    {
        return m_functionality->GetTopLevelStructure();
    }

    void FrameStart() override;
    void FrameEnd( RenderFrame& frame ) override;

private:
    void RecordViews( RenderFrame& frame );
    /// Once for each view, while there are other cameras: what it shows would be missed without a word.
    void TellOfLackingCameras( const RenderFrame& frame );
    void RecordOverlays();
    void ShowWindows();
    void EnterHistory();

    Ogre::RenderBackend& m_backend;
    const SharedPtr<GraphicsScene> m_scene;
    std::atomic<std::uint8_t> m_syncInterval = 1;
    std::atomic<FunctionalityFactory> m_wanted;
    FunctionalityFactory m_madeBy;
    UniquePtr<RenderableFunctionality> m_functionality;

    std::mutex m_mutex; ///< guards the next one
    DrawingSetup m_setup;
    Vector<IdString> m_lackingCameras; ///< those that have been told
    FramePlan m_plan;
    UniquePtr<FrameRecorder> m_frameRecorder;
    UniquePtr<OverlayRecorder> m_overlayRecorder;
    std::vector<Ogre::RenderContext*> m_recorded;
    float m_lastSeconds = 0;
};

} // namespace Vorl
