#include <samples/game/code/Picture.h>

#include <bit>

#include <OgreTextureManager.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/ogre/render/RenderBackend.h>
#include <vorl/drawing/GpuMemoryAllocator.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/material/Material.h>
#include <vorl/resource/ResourceManager.h>

using namespace Vorl;

namespace Yard
{

static Ogre::TexturePtr MakeShadowMap( unsigned edge )
{
    const OgreLock lock;
    return Ogre::TextureManager::getSingleton().createManual( "shadow", Ogre::RGN_DEFAULT, Ogre::TEX_TYPE_2D,
        edge, edge, 0, Ogre::PF_FLOAT32_R, Ogre::TU_RENDERTARGET );
}

Picture::Picture( Ogre::RenderBackend& backend, Ogre::DrawWindow& window,
    const SharedPtr<GraphicsScene>& scene, bool hasOwnThread )
    : m_hasOwnThread( hasOwnThread )
    , m_shadow( MakeShadowMap( std::bit_ceil( window.getHeight() ) ) )
    , m_renderer( backend, scene )
    , m_overlay( m_renderer, window )
    , m_driver( scene, m_renderer )
{
    // The memory of a frame comes in blocks that are mapped whole, and a yard needs little.
    constexpr std::size_t cBlockSize = 1 << 20;
    for ( auto* const vertices : { &GetParticleBufferList(), &GetCustomRenderableBufferPool0() } )
        vertices->SetDefaultBlockSize( cBlockSize );
    GetCustomRenderableBufferPool1().SetDefaultBlockSize( cBlockSize );
    if ( backend.getCapabilities().constantBufferOffsets )
        GetUniformBufferAllocator().SetDefaultBlockSize( cBlockSize );

    m_renderer.SetView(
        "main", { .target = &window, .clearColour = Ogre::ColourValue( 0.1f, 0.15f, 0.3f ) } );
    m_renderer.SetView( "shadow_main",
        { .target = backend.getDrawTarget( *m_shadow ), .clearColour = Ogre::ColourValue::White } );
    if ( m_hasOwnThread )
        m_driver.StartThread();
}

Picture::~Picture()
{
    Ogre::VideoTextureManager::getSingletonPtr()->destroyClip( m_film );
    const OgreLock lock;
    Ogre::TextureManager::getSingleton().remove( m_shadow ); // so that the next picture can have the name
}

void Picture::Show( float seconds )
{
    m_overlay.Show( GuiManager::Instance()->GetDrawList() );
    if ( !m_hasOwnThread )
        m_driver.DrawFrame( seconds );
}

void Picture::PlayFilm( const char* material )
{
    // Only a loaded material tells which film it shows.
    if ( !ResourceManager::Instance()->Load<Material>( material ) )
        return;
    auto& videos = *Ogre::VideoTextureManager::getSingletonPtr();
    videos.destroyClip( m_film ); // or it would be decoded for ever
    m_film = videos.createClip( material, true );
    m_film->setAutoRestart( true );
    m_film->play();
}

} // namespace Yard
