#pragma once

#include <mutex>

#include <vorl/drawing/Overlay.h>
#include <vorl/gui/GuiDrawList.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

class GuiRecorder;
class SceneRenderer;

/// Shows the interface in a window, over its views or, where no camera draws into it, on black.
///
///     GuiOverlay overlay( renderer, window );
///     overlay.Show( gui.GetDrawList() ); // after each update of the interface
///
/// It goes before its renderer and its window. Another thread may draw the frames.
class GuiOverlay final : private Overlay
{
public:
    GuiOverlay( SceneRenderer& renderer, Ogre::DrawTarget& target );
    ~GuiOverlay();

    /// For all frames up to the next call. Null shows nothing.
    void Show( SharedPtr<const GuiDrawList> list );

private:
    void Record( RenderContext& context, Ogre::DrawTarget& target ) override;

    SceneRenderer& m_renderer;
    const UniquePtr<GuiRecorder> m_recorder;
    std::mutex m_mutex; ///< guards the next one
    SharedPtr<const GuiDrawList> m_list;
};

} // namespace Vorl
