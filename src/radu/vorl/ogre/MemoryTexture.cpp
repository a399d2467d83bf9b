#include <vorl/ogre/MemoryTexture.h>

#include <OgreException.h>
#include <OgreHardwarePixelBuffer.h>

namespace Vorl
{

namespace
{

class MemoryPixelBuffer final : public Ogre::HardwarePixelBuffer
{
public:
    MemoryPixelBuffer( const Ogre::Box& extent, Ogre::PixelFormat format, std::vector<std::uint8_t> bytes )
        : HardwarePixelBuffer( extent.getWidth(), extent.getHeight(), extent.getDepth(), format,
              Ogre::HBU_CPU_ONLY, true, false )
        , m_bytes( std::move( bytes ) )
        , m_pixels( extent, format, m_bytes.data() )
    {
    }

    void blitFromMemory( const Ogre::PixelBox& source, const Ogre::Box& box ) override
    {
        Copy( source, GetPart( box ) );
    }

    void blitToMemory( const Ogre::Box& box, const Ogre::PixelBox& target ) override
    {
        Copy( GetPart( box ), target );
    }

private:
    static void Copy( const Ogre::PixelBox& source, const Ogre::PixelBox& target )
    {
        if ( source.getSize() == target.getSize() )
            Ogre::PixelUtil::bulkPixelConversion( source, target );
        else
            Ogre::Image::scale( source, target );
    }

    Ogre::PixelBox GetPart( const Ogre::Box& box ) const
    {
        if ( !m_pixels.contains( box ) )
            OGRE_EXCEPT( Ogre::Exception::ERR_INVALIDPARAMS, "The box lies outside the texture" );
        return m_pixels.getSubVolume( box );
    }

    Ogre::PixelBox lockImpl( const Ogre::Box& box, LockOptions ) override { return GetPart( box ); }

    void unlockImpl() override {}

    std::vector<std::uint8_t> m_bytes;
    const Ogre::PixelBox m_pixels;
};

} // namespace

void MemoryTexture::CreateResource( const TextureLevels* pixels )
{
    if ( !GetLayout().IsPossible() )
        OGRE_EXCEPT( Ogre::Exception::ERR_INVALIDPARAMS, "No texture can have that size and format" );
    m_pixels = pixels;
}

Ogre::HardwarePixelBufferSharedPtr MemoryTexture::CreateSurface( std::uint32_t face, std::uint32_t level )
{
    const std::uint32_t layers = getTextureType() == Ogre::TEX_TYPE_2D_ARRAY ? GetLayout().layers : 1;
    const std::size_t layerSize = GetLayout().GetLevel( level ).GetBytes();
    std::vector<std::uint8_t> bytes( layers * layerSize );
    for ( std::uint32_t layer = 0; m_pixels && layer < layers; ++layer )
        std::ranges::copy( m_pixels->Get( face + layer, level ), bytes.begin() + layer * layerSize );
    return std::make_shared<MemoryPixelBuffer>( GetSurfaceExtent( level ), getFormat(), std::move( bytes ) );
}

} // namespace Vorl
