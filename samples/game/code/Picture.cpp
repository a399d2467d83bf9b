#include <samples/game/code/Picture.h>

#include <OgreTextureManager.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/ogre/render/RenderBackend.h>
#include <vorl/gui/GuiManager.h>

using namespace Vorl;

namespace Yard
{

static Ogre::TexturePtr MakeShadowMap()
{
    constexpr unsigned cEdge = 1024;
    const OgreLock lock;
    return Ogre::TextureManager::getSingleton().createManual( "shadow", Ogre::RGN_DEFAULT, Ogre::TEX_TYPE_2D,
        cEdge, cEdge, 0, Ogre::PF_FLOAT32_R, Ogre::TU_RENDERTARGET );
}

Picture::Picture( Ogre::RenderBackend& backend, Ogre::DrawWindow& window,
    const SharedPtr<GraphicsScene>& scene, bool hasOwnThread )
    : m_hasOwnThread( hasOwnThread )
    , m_shadow( MakeShadowMap() )
    , m_renderer( backend, scene )
    , m_overlay( m_renderer, window )
    , m_driver( scene, m_renderer )
{
    m_renderer.SetView(
        "main", { .target = &window, .clearColour = Ogre::ColourValue( 0.1f, 0.15f, 0.3f ) } );
    m_renderer.SetView( "shadow_main",
        { .target = backend.getDrawTarget( *m_shadow ), .clearColour = Ogre::ColourValue::White } );
    if ( m_hasOwnThread )
        m_driver.StartThread();
}

void Picture::Show( float seconds )
{
    m_overlay.Show( GuiManager::Instance()->GetDrawList() );
    if ( !m_hasOwnThread )
        m_driver.DrawFrame( seconds );
}

void Picture::PlayFilm( const char* material )
{
    const auto clip = Ogre::VideoTextureManager::getSingletonPtr()->createClip( material, true );
    clip->setAutoRestart( true );
    clip->play();
}

} // namespace Yard
