#include <contrib/ogre/d3d11/D3D11HardwareBuffer.h>

#include <vorl/memory/RoundUp.h>

namespace Ogre
{

namespace
{

constexpr UINT cElementSize = 16; ///< of a structured buffer

constexpr struct
{
    UINT bindFlags;
    std::size_t granule; ///< that its size is a multiple of
    const char* name;
} cKinds[] = {
    { D3D11_BIND_VERTEX_BUFFER, 1, "D3D11HardwareVertexBuffer" },
    { D3D11_BIND_INDEX_BUFFER, 1, "D3D11HardwareIndexBuffer" },
    { D3D11_BIND_CONSTANT_BUFFER, 256, "D3D11HardwareUniformBuffer" },
    { D3D11_BIND_SHADER_RESOURCE, cElementSize, "D3D11HardwareUnorderedAccessBuffer" },
};

} // namespace

D3D11HardwareBuffer::D3D11HardwareBuffer(
    D3D11Device& device, Kind kind, std::size_t size, HardwareBuffer::Usage usage, const void* data )
    : D3D11DeviceChild( device )
    , m_dynamic( isDynamicUsage( usage ) )
{
    const auto [bindFlags, granule, name] = cKinds[kind];
    if ( size > UINT_MAX - granule )
        device.check( E_OUTOFMEMORY, "Cannot create D3D11 buffer: " );
    const auto width = UINT( Vorl::RoundUp( std::max<std::size_t>( size, 1 ), granule ) );
    std::vector<std::byte> padded;
    if ( data && width != size )
    {
        padded.resize( width );
        data = std::memcpy( padded.data(), data, size );
    }

    const bool structured = kind == Structured;
    const bool writable = structured && !m_dynamic && usage & HBU_DETAIL_UNORDERED_ACCESS;
    m_buffer =
        create( { width, m_dynamic ? D3D11_USAGE_DYNAMIC : D3D11_USAGE_DEFAULT,
                    bindFlags | ( writable ? D3D11_BIND_UNORDERED_ACCESS : 0 ),
                    m_dynamic ? D3D11_CPU_ACCESS_WRITE : 0,
                    structured ? D3D11_RESOURCE_MISC_BUFFER_STRUCTURED : 0, structured ? cElementSize : 0 },
            data );
    setDebugName( *m_buffer.Get(), name );
    if ( structured )
        createViews( width / cElementSize, writable );
}

D3D11HardwareBuffer::~D3D11HardwareBuffer()
{
    releaseDeviceObjects();
}

ComPtr<ID3D11Buffer> D3D11HardwareBuffer::create(
    const D3D11_BUFFER_DESC& description, const void* data ) const
{
    D3D11Device& device = getDevice();
    const D3D11_SUBRESOURCE_DATA contents{ data };
    ComPtr<ID3D11Buffer> buffer;
    device.check( device.getDevice()->CreateBuffer( &description, data ? &contents : nullptr, &buffer ),
        "Cannot create D3D11 buffer: " );
    return buffer;
}

void D3D11HardwareBuffer::createViews( UINT elements, bool writable )
{
    D3D11Device& device = getDevice();
    const String failure = "Cannot create D3D11 UnorderedAccessBuffer buffer: ";
    const D3D11_SHADER_RESOURCE_VIEW_DESC reading{
        DXGI_FORMAT_UNKNOWN, D3D11_SRV_DIMENSION_BUFFER, { 0, elements } };
    device.check(
        device.getDevice()->CreateShaderResourceView( m_buffer.Get(), &reading, &m_shaderResourceView ),
        failure );
    const D3D11_UNORDERED_ACCESS_VIEW_DESC writing{
        DXGI_FORMAT_UNKNOWN, D3D11_UAV_DIMENSION_BUFFER, { 0, elements } };
    if ( writable )
        device.check(
            device.getDevice()->CreateUnorderedAccessView( m_buffer.Get(), &writing, &m_unorderedAccessView ),
            failure );
}

void* D3D11HardwareBuffer::lock( std::size_t offset, std::size_t length, HardwareBuffer::LockOptions options )
{
    const bool discards = options == HardwareBuffer::HBL_DISCARD;
    if ( m_dynamic && ( discards || options == HardwareBuffer::HBL_NO_OVERWRITE ) )
    {
        void* bytes = map( m_buffer, discards ? D3D11_MAP_WRITE_DISCARD : D3D11_MAP_WRITE_NO_OVERWRITE );
        return bytes ? static_cast<std::byte*>( bytes ) + offset : nullptr;
    }

    const ComPtr<ID3D11Buffer> staging =
        create( { UINT( std::max<std::size_t>( length, 1 ) ), D3D11_USAGE_STAGING, 0,
                    D3D11_CPU_ACCESS_READ | D3D11_CPU_ACCESS_WRITE },
            nullptr );
    if ( !discards )
        copy( staging.Get(), 0, m_buffer.Get(), offset, length );
    const bool writes = options != HardwareBuffer::HBL_READ_ONLY;
    void* bytes = map( staging, writes ? D3D11_MAP_READ_WRITE : D3D11_MAP_READ );
    m_lock.offset = offset;
    m_lock.lengthToUpload = writes ? length : 0;
    return bytes;
}

void* D3D11HardwareBuffer::map( const ComPtr<ID3D11Buffer>& buffer, D3D11_MAP type )
{
    D3D11_MAPPED_SUBRESOURCE mapped;
    const HRESULT result = getDevice().lockContext()->Map( buffer.Get(), 0, type, 0, &mapped );
    getDevice().abortIfLost( result );
    if ( FAILED( result ) )
        return nullptr;
    m_lock.mapped = buffer;
    return mapped.pData;
}

void D3D11HardwareBuffer::unlock()
{
    const Lock ended = std::exchange( m_lock, {} );
    if ( !ended.mapped )
        return;
    getDevice().lockContext()->Unmap( ended.mapped.Get(), 0 );
    copy( m_buffer.Get(), ended.offset, ended.mapped.Get(), 0, ended.lengthToUpload );
}

void D3D11HardwareBuffer::copyFrom(
    const D3D11HardwareBuffer& source, std::size_t sourceOffset, std::size_t offset, std::size_t length )
{
    copy( m_buffer.Get(), offset, source.m_buffer.Get(), sourceOffset, length );
}

void D3D11HardwareBuffer::copy( ID3D11Buffer* to, std::size_t offset, ID3D11Buffer* from,
    std::size_t fromOffset, std::size_t length ) const
{
    if ( length == 0 )
        return;
    const D3D11_BOX box{ UINT( fromOffset ), 0, 0, UINT( fromOffset + length ), 1, 1 };
    getDevice().lockContext()->CopySubresourceRegion( to, 0, UINT( offset ), 0, 0, from, 0, &box );
    getDevice().check( S_OK, "Cannot copy D3D11 subresource region" + cErrorDescription );
}

void D3D11HardwareBuffer::releaseDeviceObjects()
{
    if ( m_lock.mapped )
        getDevice().lockContext()->Unmap( m_lock.mapped.Get(), 0 );
    m_lock = {};
    m_unorderedAccessView.Reset();
    m_shaderResourceView.Reset();
    m_buffer.Reset();
}

} // namespace Ogre
