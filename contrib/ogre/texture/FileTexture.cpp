#include <contrib/ogre/texture/FileTexture.h>

#include <bit>
#include <utility>

#include <contrib/ogre/texture/ResourceFile.h>
#include <contrib/ogre/texture/TextureFile.h>
#include <vorl/base/Lexical.h>

#include <OgreException.h>

namespace Vorl
{

using namespace Ogre;

void FileTexture::Release()
{
    unload();
    freeInternalResources();
}

const HardwarePixelBufferSharedPtr& FileTexture::getBuffer( std::size_t face, std::size_t level )
{
    if ( face >= getNumFaces() )
        OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS, "A three dimensional cube has six faces" );
    if ( level >= m_layout.levels || mSurfaceList.empty() )
        OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS, "Mipmap index out of range" );
    return mSurfaceList.at( face * m_layout.levels + level );
}

std::uint32_t FileTexture::GetMaxLevels( const TextureLayout& layout ) const
{
    if ( layout.type == TEX_TYPE_1D || layout.type == TEX_TYPE_3D )
        return std::bit_width( std::max( { layout.width, layout.height, layout.depth } ) );
    return std::bit_width( std::min( layout.width, layout.height ) / GetTexelBlock( layout.format ).edge );
}

Box FileTexture::GetSurfaceExtent( std::uint32_t level ) const
{
    const TextureLevelSize size = m_layout.GetLevel( level );
    return {
        0, 0, 0, size.width, size.height, m_layout.type == TEX_TYPE_2D_ARRAY ? m_layout.layers : size.depth };
}

void FileTexture::SetLayout( const TextureLayout& layout )
{
    m_layout = layout;
    mTextureType = layout.type;
    mFormat = ToPixelFormat( layout.format );
    mWidth = mSrcWidth = layout.width;
    mHeight = mSrcHeight = layout.height;
    mDepth = mSrcDepth = GetSurfaceExtent( 0 ).getDepth();
    mNumMipmaps = layout.levels - 1;
}

void FileTexture::prepareImpl()
{
    if ( !m_levels && !IsRenderTarget() && !mIsManual )
        m_levels = ReadTextureFile( mName, mTextureType,
            [this]( const std::string& name ) { return ReadResourceFile( name, *this ); } );
}

void FileTexture::unprepareImpl()
{
    m_levels.reset();
}

void FileTexture::loadImpl()
{
    prepareImpl();
    freeInternalResources();
    createInternalResources();
}

TextureLayout FileTexture::DescribeManual() const
{
    if ( mTextureType < TEX_TYPE_1D || mTextureType > TEX_TYPE_2D_ARRAY )
        OGRE_EXCEPT( Exception::ERR_INTERNAL_ERROR, "Unknown texture type" );
    TextureLayout layout{ mTextureType, ToDxgiFormat( GetClosestSupportedPixelFormat( mFormat ) ), mWidth,
        mTextureType == TEX_TYPE_1D ? 1 : mHeight };
    if ( mTextureType == TEX_TYPE_3D )
        layout.depth = mDepth;
    else if ( mTextureType == TEX_TYPE_2D_ARRAY )
        layout.layers = std::max( mDepth, 1u );
    else
        layout.layers = std::uint32_t( getNumFaces() );

    if ( IsRenderTarget() && !( mUsage & TU_DYNAMIC ) &&
         ( mTextureType == TEX_TYPE_2D || mTextureType == TEX_TYPE_2D_ARRAY ) )
    {
        layout.sampleCount = std::max( mFSAA, 1u );
        ReadValue( mFSAAHint, layout.sampleQuality );
    }
    if ( layout.sampleCount == 1 )
        layout.levels = std::min( std::max( GetMaxLevels( layout ), 1u ) - 1, mNumRequestedMipmaps ) + 1;
    return layout;
}

void FileTexture::createInternalResourcesImpl()
{
    const std::optional<TextureLevels> levels = std::exchange( m_levels, std::nullopt );
    SetLayout( levels ? TextureLayout( *levels ) : DescribeManual() );
    if ( levels )
        mSrcFormat = mFormat;
    CreateResource( levels ? &*levels : nullptr );
    for ( std::uint32_t face = 0; face < getNumFaces(); ++face )
        for ( std::uint32_t level = 0; level < m_layout.levels; ++level )
            mSurfaceList.push_back( CreateSurface( face, level ) );
}

void FileTexture::freeInternalResourcesImpl()
{
    mSurfaceList.clear();
    FreeResource();
}

std::size_t FileTexture::calculateSize() const
{
    return HasResource() ? m_layout.GetBytes() : 0;
}

} // namespace Vorl
