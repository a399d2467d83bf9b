#include <contrib/ogre/d3d12/D3D12HardwarePixelBuffer.h>

#include <cstring>

#include <contrib/ogre/d3d12/D3D12Gpu.h>
#include <contrib/ogre/d3d12/D3D12Memory.h>
#include <contrib/ogre/render/RenderContext.h>

namespace Ogre
{
namespace
{

[[noreturn]] void refuseBlit( const char* reason )
{
    OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, reason, "D3D12HardwarePixelBuffer::blitFromMemory" );
}

} // namespace

D3D12HardwarePixelBuffer::D3D12HardwarePixelBuffer(
    const D3D12Texture& texture, const Box& extent, UINT subresource )
    : HardwarePixelBuffer( extent.getWidth(), extent.getHeight(), extent.getDepth(), texture.getFormat(),
          texture.getUsage(), false, false )
    , m_resource( texture.getResource()->weak_from_this() )
    , m_type( texture.getTextureType() )
    , m_subresource( subresource )
    , m_smallerLevels( texture.generatesMips() && subresource % texture.GetLayout().levels == 0
                           ? texture.GetLayout().levels - 1
                           : 0 )
{
    mSizeInBytes = PixelUtil::getMemorySize( mWidth, mHeight, mDepth, mFormat );
}

void D3D12HardwarePixelBuffer::blitFromMemory( const PixelBox& source, const Box& destination )
{
    const D3D12ResourcePtr texture = m_resource.lock();
    if ( source.getSize() != destination.getSize() )
        refuseBlit( "D3D12 device cannot copy a subresource - source and dest size are not the same and they "
                    "have to be the same." );
    if ( source.getDepth() > 1 || ( m_type != TEX_TYPE_2D && m_type != TEX_TYPE_CUBE_MAP ) )
        refuseBlit( "D3D12 device cannot copy texture different than TEX_TYPE_2D." );
    if ( !Box( getSize() ).contains( destination ) )
        refuseBlit( "The box reaches beyond the texture." );
    const bool compressed = PixelUtil::isCompressed( mFormat );
    if ( compressed && ( source.format != mFormat || !source.isConsecutive() ||
                           ( destination.left | destination.top ) % 4 != 0 ) )
        refuseBlit( "A compressed texture takes only whole blocks of its own format." );
    if ( !texture || !texture->get() )
        refuseBlit( "The texture has been unloaded." );
    if ( source.getWidth() == 0 || source.getHeight() == 0 || source.getDepth() == 0 )
        return;

    write( *texture, m_subresource, source, destination );
    if ( m_smallerLevels == 0 || destination.getSize() != getSize() )
        return;
    Image larger( mFormat, mWidth, mHeight );
    PixelUtil::bulkPixelConversion( source, larger.getPixelBox() );
    for ( UINT level = 1; level <= m_smallerLevels; ++level )
    {
        Image smaller( mFormat, std::max( mWidth >> level, 1u ), std::max( mHeight >> level, 1u ) );
        Image::scale( larger.getPixelBox(), smaller.getPixelBox(), Image::FILTER_BILINEAR );
        write(
            *texture, m_subresource + level, smaller.getPixelBox(), Box( smaller.getPixelBox().getSize() ) );
        larger = smaller;
    }
}

void D3D12HardwarePixelBuffer::write(
    D3D12Resource& texture, UINT subresource, const PixelBox& source, const Box& destination ) const
{
    const bool compressed = PixelUtil::isCompressed( mFormat );
    D3D12Gpu& gpu = *texture.getGpu();
    const D3D12Footprint footprint( gpu.getD3D12Device(),
        describeTexture2D( texture.get()->GetDesc().Format, source.getWidth(), source.getHeight(),
            D3D12_RESOURCE_FLAG_NONE ),
        0 );
    const UINT rowPitch = footprint.layout.Footprint.RowPitch;
    auto staging = gpu.getRenderQueue().acquireGpuAlloc( footprint.size );
    for ( UINT row = 0; row < footprint.rows; ++row )
    {
        std::byte* const bytes = staging->bytes + std::size_t( row ) * rowPitch;
        if ( compressed )
            std::memcpy( bytes, source.data + row * footprint.rowSize, footprint.rowSize );
        else
            PixelUtil::bulkPixelConversion(
                source.getTopLeftFrontPixelPtr() +
                    row * source.rowPitch * PixelUtil::getNumElemBytes( source.format ),
                source.format, bytes, mFormat, source.getWidth() );
    }

    staging->fenceValue = gpu.getRenderQueue().runLater(
        [&]( D3D12Recording& recording )
        {
            const D3D12_TEXTURE_COPY_LOCATION to = locateSubresource( texture.get(), subresource );
            const D3D12_TEXTURE_COPY_LOCATION from = footprint.in( staging->resource.Get() );
            recording.require( texture, D3D12_RESOURCE_STATE_COPY_DEST );
            recording.getList().CopyTextureRegion(
                &to, destination.left, destination.top, 0, &from, nullptr );
        } );
    if ( footprint.size > D3D12CommandQueue::cStagingSize )
        gpu.releaseDeferred( staging->resource ); // made for this copy alone
}

void D3D12HardwarePixelBuffer::blitToMemory( const Box&, const PixelBox& )
{
    throwNotImplemented();
}

PixelBox D3D12HardwarePixelBuffer::lockImpl( const Box&, LockOptions )
{
    throwNotImplemented();
}

} // namespace Ogre
