#pragma once

namespace Ogre
{
class DrawTarget;
}

namespace Vorl
{

class RenderContext;

/// What is drawn into a target after all views, as the interface is. See SceneRenderer::AddOverlay.
class Overlay
{
public:
    /// On the thread that draws, while the frame's GPU memory is mapped. The context has the target with its whole
    /// viewport set, and the frame's values for programs.
    virtual void Record( RenderContext& context, Ogre::DrawTarget& target ) = 0;

protected:
    ~Overlay() = default;
};

} // namespace Vorl
