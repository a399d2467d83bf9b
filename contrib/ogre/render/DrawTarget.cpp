#include <contrib/ogre/render/DrawTarget.h>

#include <algorithm>
#include <utility>

#include <contrib/ogre/render/BackendTexture.h>
#include <contrib/ogre/render/HashCombine.h>
#include <vorl/report/Report.h>

#include <OgreException.h>

namespace Ogre
{

DrawTarget::DrawTarget( Type type, String name )
    : m_type( type )
    , m_name( std::move( name ) )
{
}

void DrawTarget::setDepthBufferPool( std::uint16_t pool )
{
    if ( std::exchange( m_depthBufferPool, pool ) != pool )
        detachDepthBuffer();
}

bool DrawTarget::attachDepthBuffer( std::shared_ptr<DrawDepthBuffer> depthBuffer )
{
    if ( !depthBuffer || depthBuffer->getExtent() != m_extent ||
         ( m_stencilWanted && !depthBuffer->hasStencil() ) )
        return false;
    m_depthBuffer = std::move( depthBuffer );
    updateFormatHash();
    return true;
}

void DrawTarget::detachDepthBuffer()
{
    m_depthBuffer.reset();
    updateFormatHash();
}

void DrawTarget::setLayout( const DrawExtent& extent, std::vector<DXGI_FORMAT> colourFormats )
{
    if ( std::exchange( m_extent, extent ) != extent )
        m_depthBuffer.reset();
    m_colourFormats = std::move( colourFormats );
    updateFormatHash();
}

void DrawTarget::updateFormatHash()
{
    m_formatHash = hashCombine( 0, m_depthBuffer ? m_depthBuffer->getFormat() : DXGI_FORMAT_UNKNOWN,
        m_extent.sampleCount, m_extent.sampleQuality );
    for ( const DXGI_FORMAT format : m_colourFormats )
        m_formatHash = hashCombine( m_formatHash, format );
}

TextureDrawTarget::TextureDrawTarget( Texture& texture, std::uint32_t layer, std::uint32_t level )
    : DrawTarget( Type::Texture,
          "rtt/" + std::to_string( layer ) + '/' + std::to_string( level ) + '/' + texture.getName() )
    , m_texture( texture )
{
    const Vorl::TextureLayout& layout = static_cast<BackendTexture&>( texture ).GetLayout();
    const Vorl::TextureLevelSize size = layout.GetLevel( level );
    m_surfaces = { this };
    setLayout( { size.width, size.height, layout.sampleCount, layout.sampleQuality }, { layout.format } );
}

TextureDrawTarget::~TextureDrawTarget()
{
    while ( !m_boundTo.empty() )
    {
        const auto surfaces = m_boundTo.back()->getSurfaces();
        m_boundTo.back()->unbindSurface(
            std::size_t( std::ranges::find( surfaces, this ) - surfaces.begin() ) );
    }
}

MultiDrawTarget::MultiDrawTarget( String name, bool takesBuffers )
    : DrawTarget( Type::Multiple, std::move( name ) )
    , m_takesBuffers( takesBuffers )
{
}

MultiDrawTarget::~MultiDrawTarget()
{
    while ( !m_surfaces.empty() )
        unbindSurface( m_surfaces.size() - 1 );
}

void MultiDrawTarget::bindSurface( std::size_t attachment, TextureDrawTarget& surface )
{
    if ( attachment >= cMaxSurfaces )
        OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS, "MultiRenderTarget has no more than 8 surfaces" );
    for ( std::size_t other = 0; other < m_surfaces.size(); ++other )
        if ( other != attachment && m_surfaces[other] &&
             m_surfaces[other]->getExtent() != surface.getExtent() )
            OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS, "MultiRenderTarget surfaces are not of same size" );
    if ( !m_buffers.empty() && attachment >= m_surfaces.size() )
        Vorl::Assert( "Error : bindSurfaceImpl() have to be before any bindBufferImpl() call" );
    setSurface( attachment, &surface );
}

void MultiDrawTarget::unbindSurface( std::size_t attachment )
{
    if ( attachment < m_surfaces.size() )
        setSurface( attachment, nullptr );
}

void MultiDrawTarget::bindBuffer( std::size_t attachment, HardwareUnorderedAccessBuffer* buffer )
{
    if ( !m_takesBuffers )
        VORL_ABORT( "bindBufferImpl is not implemented." );
    if ( attachment < m_surfaces.size() || attachment >= m_surfaces.size() + cMaxSurfaces )
        OGRE_EXCEPT(
            Exception::ERR_INVALIDPARAMS, "MultiRenderTarget has its buffers right after its surfaces" );
    const std::size_t index = attachment - m_surfaces.size();
    m_buffers.resize( std::max( m_buffers.size(), index + 1 ) );
    m_buffers[index] = buffer;
}

void MultiDrawTarget::setSurface( std::size_t attachment, TextureDrawTarget* surface )
{
    m_surfaces.resize( std::max( m_surfaces.size(), attachment + 1 ) );
    if ( TextureDrawTarget* former = std::exchange( m_surfaces[attachment], surface ) )
        former->m_boundTo.erase( std::ranges::find( former->m_boundTo, this ) );
    if ( surface )
        surface->m_boundTo.push_back( this );
    while ( !m_surfaces.empty() && !m_surfaces.back() )
        m_surfaces.pop_back();

    std::vector<DXGI_FORMAT> formats;
    for ( const TextureDrawTarget* bound : m_surfaces )
        formats.push_back( bound ? bound->getColourFormats()[0] : DXGI_FORMAT_UNKNOWN );
    setLayout( m_surfaces.empty() ? DrawExtent() : m_surfaces.back()->getExtent(), std::move( formats ) );
}

} // namespace Ogre
