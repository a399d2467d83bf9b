#pragma once

#include <vorl/drawing/SceneRenderer.h>
#include <vorl/label/GuiOverlay.h>
#include <vorl/scene/GraphicsFrameDriver.h>
#include <vorl/video/VideoTextureManager.h>

namespace Yard
{

/// What the window shows: the view of the camera "main" with the sun's shadow, and the interface over it.
class Picture
{
public:
    Picture( Ogre::RenderBackend& backend, Ogre::DrawWindow& window,
        const Vorl::SharedPtr<Vorl::GraphicsScene>& scene, bool hasOwnThread );
    ~Picture();

    /// After each update of the world.
    void Show( float seconds );

    /// Wherever a material that names a film is seen, it plays from now on, again and again, instead of the one before.
    void PlayFilm( const char* material );

private:
    const bool m_hasOwnThread;
    Ogre::TexturePtr m_shadow;
    Ogre::VideoTextureManager::ClipPtr m_film;
    Vorl::SceneRenderer m_renderer;
    Vorl::GuiOverlay m_overlay;
    Vorl::GraphicsFrameDriver m_driver; ///< the last, so that drawing ends first
};

} // namespace Yard
