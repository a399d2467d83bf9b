#include <contrib/ogre/d3d11/D3D11HardwarePixelBuffer.h>

#include <bit>

namespace Ogre
{

namespace
{

/// Rows of blocks in memory.
template<class Byte>
struct Rows
{
    Byte* first;
    std::size_t rowPitch;
    std::size_t slicePitch;
};

template<class Byte>
Rows<Byte> getPacked( Byte* bytes, const Vorl::TextureLevelSize& size )
{
    return { bytes, size.rowPitch, size.GetSlicePitch() };
}

Rows<std::uint8_t> getMapped( const D3D11_MAPPED_SUBRESOURCE& mapped )
{
    return { static_cast<std::uint8_t*>( mapped.pData ), mapped.RowPitch, mapped.DepthPitch };
}

template<class Byte>
void copyRows( Rows<std::uint8_t> to, Rows<Byte> from, const Vorl::TextureLevelSize& size )
{
    for ( std::size_t slice = 0; slice < size.depth; ++slice )
        for ( std::size_t row = 0; row < size.rows; ++row )
            std::memcpy( to.first + slice * to.slicePitch + row * to.rowPitch,
                from.first + slice * from.slicePitch + row * from.rowPitch, size.rowPitch );
}

void checkSameSize( const Box& first, const Box& second )
{
    if ( first.getSize() != second.getSize() )
        OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, "D3D11 device cannot copy a subresource - source and "
                                                        "dest size are not the same and they have to be the "
                                                        "same in DX11." );
}

} // namespace

D3D11HardwarePixelBuffer::D3D11HardwarePixelBuffer( D3D11Device& device, const D3D11Image& image,
    std::uint32_t face, std::uint32_t level, const Box& extent, Usage usage )
    : HardwarePixelBuffer( extent.getWidth(), extent.getHeight(), extent.getDepth(),
          Vorl::ToPixelFormat( image.layout.format ), usage, false, false )
    , D3D11DeviceChild( device )
    , m_image( image )
    , m_face( face )
    , m_level( level )
{
    mSizeInBytes = PixelUtil::getMemorySize( mWidth, mHeight, mDepth, mFormat );
}

std::vector<D3D11HardwarePixelBuffer::Piece> D3D11HardwarePixelBuffer::split( const Box& box ) const
{
    getDevice();
    const Vorl::TextureLayout& layout = m_image.layout;
    const std::uint32_t edge = Vorl::GetTexelBlock( layout.format ).edge;
    if ( box.left >= box.right || box.top >= box.bottom || box.front >= box.back ||
         !Box( getSize() ).contains( box ) || box.left % edge != 0 || box.top % edge != 0 )
        OGRE_EXCEPT(
            Exception::ERR_INVALIDPARAMS, "The box does not lie in the " + getTypeName( layout.type ) );

    const bool isArray = layout.type == TEX_TYPE_2D_ARRAY;
    const Vorl::TextureLevelSize size = Vorl::TextureLayout{ layout.type, layout.format, box.getWidth(),
        box.getHeight(), isArray ? 1 : box.getDepth() }
                                            .GetLevel( 0 );
    if ( !isArray )
        return { { layout.GetSubresource( m_face, m_level ),
            { box.left, box.top, box.front, box.right, box.bottom, box.back }, size } };
    std::vector<Piece> pieces;
    for ( std::uint32_t slice = box.front; slice < box.back; ++slice )
        pieces.push_back( { layout.GetSubresource( slice, m_level ),
            { box.left, box.top, 0, box.right, box.bottom, 1 }, size } );
    return pieces;
}

std::vector<std::uint8_t> D3D11HardwarePixelBuffer::allocate( const Box& box ) const
{
    const std::vector<Piece> pieces = split( box );
    return std::vector<std::uint8_t>( pieces.size() * pieces.front().size.GetBytes() );
}

PixelBox D3D11HardwarePixelBuffer::lockImpl( const Box& box, LockOptions options )
{
    if ( mUsage & TU_RENDERTARGET )
        OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR,
            "DirectX does not allow locking of or directly writing to RenderTargets. Use blitFromMemory if "
            "you need "
            "the contents." );
    const std::vector<Piece> pieces = split( box );
    PixelBox locked( box.getWidth(), box.getHeight(), box.getDepth(), mFormat );
    mLockedBox = box;
    m_lockWrites = options != HBL_READ_ONLY;

    // A pixel box counts its rows in texels, which blocks are not.
    const std::size_t texelSize = PixelUtil::getNumElemBytes( mFormat );
    if ( m_image.usage == D3D11_USAGE_DYNAMIC && options == HBL_DISCARD && box.getSize() == getSize() &&
         pieces.size() == 1 && std::has_single_bit( texelSize ) )
    {
        const Rows rows =
            getMapped( map( m_image.resource.Get(), pieces[0].subresource, D3D11_MAP_WRITE_DISCARD ) );
        locked.data = rows.first;
        locked.rowPitch = rows.rowPitch / texelSize;
        locked.slicePitch = rows.slicePitch / texelSize;
        return locked;
    }
    std::vector<std::uint8_t> copy = allocate( box );
    if ( options != HBL_DISCARD )
        read( box, copy.data() );
    m_lockedCopy = std::move( copy );
    locked.data = m_lockedCopy.data();
    return locked;
}

void D3D11HardwarePixelBuffer::unlockImpl()
{
    mIsLocked = false; // also when what follows throws
    const std::vector<std::uint8_t> copy = std::exchange( m_lockedCopy, {} );
    if ( copy.empty() )
        unmap( m_image.resource.Get(), split( mLockedBox ).front().subresource );
    else if ( m_lockWrites )
        write( mLockedBox, copy.data() );
}

void D3D11HardwarePixelBuffer::blit(
    const HardwarePixelBufferSharedPtr& source, const Box& sourceBox, const Box& box )
{
    checkSameSize( sourceBox, box );
    const std::vector<Piece> pieces = split( box );
    const auto* other = dynamic_cast<const D3D11HardwarePixelBuffer*>( source.get() );
    const auto isVolume = []( const D3D11Image& image ) { return image.layout.type == TEX_TYPE_3D; };
    if ( !other || other->m_image.layout.format != m_image.layout.format ||
         isVolume( other->m_image ) != isVolume( m_image ) )
    {
        std::vector<std::uint8_t> bytes = allocate( box );
        source->blitToMemory(
            sourceBox, { box.getWidth(), box.getHeight(), box.getDepth(), mFormat, bytes.data() } );
        return write( box, bytes.data() );
    }

    const std::vector<Piece> sourcePieces = other->split( sourceBox );
    for ( std::size_t index = 0; index < pieces.size(); ++index )
    {
        const auto& [subresource, place, size] = pieces[index];
        getDevice().lockContext()->CopySubresourceRegion( m_image.resource.Get(), subresource, place.left,
            place.top, place.front, other->m_image.resource.Get(), sourcePieces[index].subresource,
            &sourcePieces[index].box );
        getDevice().check( S_OK, "D3D11 device cannot copy to " + getTypeName( m_image.layout.type ) +
                                     " subresource region from " + getTypeName( other->m_image.layout.type ) +
                                     cErrorDescription );
    }
    generateMips();
}

void D3D11HardwarePixelBuffer::blitFromMemory( const PixelBox& source, const Box& box )
{
    checkSameSize( source, box );
    if ( source.format == mFormat && source.isConsecutive() )
        return write( box, source.getTopLeftFrontPixelPtr() );
    std::vector<std::uint8_t> bytes = allocate( box );
    PixelUtil::bulkPixelConversion(
        source, { box.getWidth(), box.getHeight(), box.getDepth(), mFormat, bytes.data() } );
    write( box, bytes.data() );
}

void D3D11HardwarePixelBuffer::blitToMemory( const Box& box, const PixelBox& destination )
{
    checkSameSize( box, destination );
    if ( destination.format == mFormat && destination.isConsecutive() )
        return read( box, destination.getTopLeftFrontPixelPtr() );
    std::vector<std::uint8_t> bytes = allocate( box );
    read( box, bytes.data() );
    PixelUtil::bulkPixelConversion(
        { box.getWidth(), box.getHeight(), box.getDepth(), mFormat, bytes.data() }, destination );
}

void D3D11HardwarePixelBuffer::read( const Box& box, std::uint8_t* bytes ) const
{
    for ( const Piece& piece : split( box ) )
        read( piece, std::exchange( bytes, bytes + piece.size.GetBytes() ) );
}

void D3D11HardwarePixelBuffer::read( const Piece& piece, std::uint8_t* bytes ) const
{
    D3D11Device& device = getDevice();
    const Vorl::TextureLayout& layout = m_image.layout;
    D3D11Image staging{
        { layout.type == TEX_TYPE_1D || layout.type == TEX_TYPE_3D ? layout.type : TEX_TYPE_2D, layout.format,
            piece.size.width, piece.size.height, piece.size.depth },
        D3D11_USAGE_STAGING };
    device.check( staging.create( device ), "Error creating texture" + cErrorDescription );
    device.lockContext()->CopySubresourceRegion(
        staging.resource.Get(), 0, 0, 0, 0, m_image.resource.Get(), piece.subresource, &piece.box );
    device.check( S_OK, "D3D11 device cannot read " + getTypeName( layout.type ) + cErrorDescription );
    copyRows( getPacked( bytes, piece.size ), getMapped( map( staging.resource.Get(), 0, D3D11_MAP_READ ) ),
        piece.size );
    unmap( staging.resource.Get(), 0 );
}

void D3D11HardwarePixelBuffer::write( const Box& box, const std::uint8_t* bytes ) const
{
    for ( const Piece& piece : split( box ) )
    {
        if ( m_image.usage == D3D11_USAGE_DYNAMIC )
            writeDynamic( piece, bytes );
        else
            getDevice().lockContext()->UpdateSubresource( m_image.resource.Get(), piece.subresource,
                &piece.box, bytes, piece.size.rowPitch, UINT( piece.size.GetSlicePitch() ) );
        getDevice().check(
            S_OK, "D3D11 device cannot update " + getTypeName( m_image.layout.type ) + cErrorDescription );
        bytes += piece.size.GetBytes();
    }
    generateMips();
}

// A dynamic level can only be written whole.
void D3D11HardwarePixelBuffer::writeDynamic( const Piece& piece, const std::uint8_t* bytes ) const
{
    const Vorl::TextureLevelSize level = m_image.layout.GetLevel( m_level );
    std::vector<std::uint8_t> whole;
    if ( piece.size.GetBytes() != level.GetBytes() )
    {
        whole.resize( level.GetBytes() );
        read(
            { piece.subresource, { 0, 0, 0, level.width, level.height, level.depth }, level }, whole.data() );
        const Vorl::TexelBlock block = Vorl::GetTexelBlock( m_image.layout.format );
        const std::size_t corner = piece.box.front * level.GetSlicePitch() +
                                   piece.box.top / block.edge * std::size_t( level.rowPitch ) +
                                   piece.box.left / block.edge * block.bytes;
        copyRows( getPacked( whole.data() + corner, level ), getPacked( bytes, piece.size ), piece.size );
        bytes = whole.data();
    }
    copyRows( getMapped( map( m_image.resource.Get(), piece.subresource, D3D11_MAP_WRITE_DISCARD ) ),
        getPacked( bytes, level ), level );
    unmap( m_image.resource.Get(), piece.subresource );
}

D3D11_MAPPED_SUBRESOURCE D3D11HardwarePixelBuffer::map(
    ID3D11Resource* resource, UINT subresource, D3D11_MAP type ) const
{
    D3D11_MAPPED_SUBRESOURCE mapped;
    const HRESULT result = getDevice().lockContext()->Map( resource, subresource, type, 0, &mapped );
    getDevice().check(
        result, "D3D11 device cannot map " + getTypeName( m_image.layout.type ) + cErrorDescription );
    return mapped;
}

void D3D11HardwarePixelBuffer::unmap( ID3D11Resource* resource, UINT subresource ) const
{
    getDevice().lockContext()->Unmap( resource, subresource );
    getDevice().check( S_OK, "D3D11 device unmap resource" + cErrorDescription );
}

void D3D11HardwarePixelBuffer::generateMips() const
{
    // They would take the place of what has just been written into a lower level.
    if ( !m_image.generatesMips || m_level != 0 )
        return;
    getDevice().lockContext()->GenerateMips( m_image.shaderResourceView.Get() );
    getDevice().check( S_OK, "D3D11 device cannot generate mips" + cErrorDescription );
}

} // namespace Ogre
