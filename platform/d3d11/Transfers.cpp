#include <platform/d3d11/Transfers.h>

#include <algorithm>
#include <cstring>

namespace D3D11
{
namespace
{

/// Of discarded contents that are overwritten, so that whoever relies on them notices. All would take long.
constexpr std::uint64_t cMostMarked = 64 << 10;

D3D11_BOX GetWholeBox( const Gpu::Resource& resource, UINT subresource )
{
    const Gpu::Subresource& level = resource.subresources[subresource];
    return { 0, 0, 0, level.width, level.height, level.depth };
}

/// Whether the box is not empty, and lies in that subresource, whose edge may end within a block.
bool Contains( const Gpu::Resource& resource, UINT subresource, const D3D11_BOX& box )
{
    if ( subresource >= resource.subresources.size() )
        return false;
    const D3D11_BOX whole = GetWholeBox( resource, subresource );
    const unsigned edge = Gpu::GetBlock( resource.description.format ).edge;
    return box.left < box.right && box.top < box.bottom && box.front < box.back && box.left % edge == 0 &&
           box.top % edge == 0 && box.right <= Gpu::AlignUp( whole.right, edge ) &&
           box.bottom <= Gpu::AlignUp( whole.bottom, edge ) && box.back <= whole.back;
}

Gpu::Commands::Any DescribeCopy( const Gpu::Resource& to, UINT toSubresource, const D3D11_BOX& place,
    const Gpu::Resource& from, UINT fromSubresource, const D3D11_BOX& box )
{
    if ( to.IsBuffer() )
        return Gpu::Commands::CopyBytes{
            to.GetAddress() + place.left, from.GetAddress() + box.left, box.right - box.left };
    return Gpu::Commands::CopyTexels{
        { to.id, toSubresource, UINT16( place.left ), UINT16( place.top ), UINT16( place.front ) },
        { from.id, fromSubresource, UINT16( box.left ), UINT16( box.top ), UINT16( box.front ) },
        box.right - box.left, box.bottom - box.top, box.back - box.front };
}

Gpu::ResourceDesc DescribeUpload( Gpu::ResourceDesc shape, const D3D11_BOX& box )
{
    return { shape.shape, Gpu::Heap::Upload, shape.format, box.right - box.left, box.bottom - box.top,
        box.back - box.front };
}

} // namespace

HRESULT Transfers::Map(
    Storage& resource, UINT subresource, D3D11_MAP type, D3D11_MAPPED_SUBRESOURCE& mapped )
{
    mapped = {};
    if ( const HRESULT failure = m_driver.gpu->Enter( "Map" ) )
        return failure;
    const bool renames = type == D3D11_MAP_WRITE_DISCARD || type == D3D11_MAP_WRITE_NO_OVERWRITE;
    const UINT needed =
        ( type != D3D11_MAP_READ ? D3D11_CPU_ACCESS_WRITE : 0 ) |
        ( type == D3D11_MAP_READ || type == D3D11_MAP_READ_WRITE ? D3D11_CPU_ACCESS_READ : 0 );
    if ( resource.info.usage != ( renames ? D3D11_USAGE_DYNAMIC : D3D11_USAGE_STAGING ) ||
         ( resource.info.cpuAccess & needed ) != needed ||
         ( type == D3D11_MAP_WRITE_NO_OVERWRITE && !resource.memory->IsBuffer() ) )
        return m_driver.Reject( "Map: the resource was not made to be mapped so" );
    if ( resource.mapped || subresource >= resource.memory->subresources.size() )
        return m_driver.Reject( "Map: the resource is mapped already, or has no such part" );

    if ( !renames )
        m_driver.Wait( resource.lastCopy );
    else if ( !Rename( resource, subresource, type == D3D11_MAP_WRITE_NO_OVERWRITE ) )
        return E_OUTOFMEMORY;
    const Gpu::Resource& memory = renames ? *resource.uploads.back().memory : *resource.memory;
    const Gpu::Subresource& level = memory.subresources[renames ? 0 : subresource];
    mapped = { memory.GetBytes() + level.offset, UINT( level.rowPitch ), UINT( level.GetSlicePitch() ) };
    resource.mapped = subresource;
    return S_OK;
}

// Lists name a resource by its address or number, so that stays: the caller writes beside it, and the queue brings it
// there in its turn.
bool Transfers::Rename( Storage& resource, UINT subresource, bool keepContents )
{
    if ( keepContents && !resource.newest )
        m_driver.Wait( resource.lastCopy );

    const Gpu::ResourceDesc shape =
        DescribeUpload( resource.info.shape, GetWholeBox( *resource.memory, subresource ) );
    const auto idle = std::ranges::find_if( resource.uploads,
        [&]( const Storage::Upload& upload )
        {
            const Gpu::ResourceDesc& has = upload.memory->description;
            return has.width == shape.width && has.height == shape.height && has.depth == shape.depth &&
                   m_driver.IsDone( upload.lastUse );
        } );
    if ( idle != resource.uploads.end() )
        std::rotate( idle, idle + 1, resource.uploads.end() );
    else if ( auto memory = m_driver.gpu->CreateResource( shape ) )
        resource.uploads.push_back( { std::move( memory ) } );
    else
        return false;

    const Gpu::Resource& fresh = *resource.uploads.back().memory;
    if ( keepContents )
        std::memcpy( fresh.GetBytes(), resource.newest ? resource.newest : resource.memory->GetBytes(),
            fresh.GetSize() );
    else
        std::memset( fresh.GetBytes(), int( Gpu::cDiscarded ), std::min( fresh.GetSize(), cMostMarked ) );
    return true;
}

void Transfers::Unmap( Storage& resource, UINT subresource )
{
    if ( resource.mapped != subresource )
        return void( m_driver.Reject( "Unmap: that is not mapped" ) );
    resource.mapped.reset();
    if ( resource.info.usage != D3D11_USAGE_DYNAMIC )
        return;
    Storage::Upload& upload = resource.uploads.back();
    resource.newest = upload.memory->GetBytes();
    const D3D11_BOX whole = GetWholeBox( *upload.memory, 0 );
    resource.lastCopy = upload.lastUse =
        Submit( resource.memory->IsBuffer()
                    ? Gpu::Commands::ExchangeContents{ resource.memory->id, upload.memory->id }
                    : DescribeCopy( *resource.memory, subresource, whole, *upload.memory, 0, whole ) );
}

bool Transfers::MayCopy( const Storage& to, const Storage& from ) const
{
    const bool may = to.info.usage != D3D11_USAGE_IMMUTABLE && !to.mapped && !from.mapped &&
                     to.info.shape.shape == from.info.shape.shape && to.info.samples == from.info.samples &&
                     to.info.shape.format == from.info.shape.format;
    if ( !may )
        m_driver.Reject( "copy: the two are of different kinds, or one is mapped or cannot be written" );
    return may;
}

void Transfers::Copy( Storage& to, Storage& from )
{
    const auto getSize = []( const Gpu::ResourceDesc& shape )
    { return std::tuple( shape.width, shape.height, shape.depth, shape.slices, shape.levels ); };
    if ( getSize( to.info.shape ) != getSize( from.info.shape ) )
        m_driver.Reject( "CopyResource: the two are of different sizes" );
    else if ( MayCopy( to, from ) )
        for ( UINT subresource = 0; subresource < to.memory->subresources.size(); ++subresource )
            Copy( to, subresource, 0, 0, 0, from, subresource, nullptr );
}

void Transfers::Copy( Storage& to, UINT toSubresource, UINT x, UINT y, UINT z, Storage& from,
    UINT fromSubresource, const D3D11_BOX* given )
{
    if ( !MayCopy( to, from ) )
        return;
    const bool exists = fromSubresource < from.memory->subresources.size();
    const D3D11_BOX box = given    ? *given
                          : exists ? GetWholeBox( *from.memory, fromSubresource )
                                   : D3D11_BOX{};
    const D3D11_BOX place{
        x, y, z, x + box.right - box.left, y + box.bottom - box.top, z + box.back - box.front };
    if ( !Contains( *from.memory, fromSubresource, box ) || !Contains( *to.memory, toSubresource, place ) )
        return void( m_driver.Reject( "CopySubresourceRegion: the box does not fit" ) );
    to.lastCopy = from.lastCopy =
        Submit( DescribeCopy( *to.memory, toSubresource, place, *from.memory, fromSubresource, box ) );
    to.newest = nullptr;
}

void Transfers::Update(
    Storage& texture, UINT subresource, const D3D11_BOX* box, const D3D11_SUBRESOURCE_DATA& data )
{
    if ( texture.info.usage != D3D11_USAGE_DEFAULT || texture.info.samples > 1 || !box ||
         !Contains( *texture.memory, subresource, *box ) )
        return void(
            m_driver.Reject( "UpdateSubresource: the resource cannot be updated, or the box does not fit" ) );
    const std::shared_ptr<Gpu::Resource> upload =
        m_driver.gpu->CreateResource( DescribeUpload( texture.info.shape, *box ) );
    if ( !upload )
        return void( m_driver.Reject( "UpdateSubresource: there is no memory" ) );
    Fill( *upload, 0, data );
    Submit( DescribeCopy( *texture.memory, subresource, *box, *upload, 0, GetWholeBox( *upload, 0 ) ) );
    m_driver.Retire( upload );
}

void Transfers::GenerateMips( const Storage& texture )
{
    if ( texture.info.miscFlags & D3D11_RESOURCE_MISC_GENERATE_MIPS )
        Submit( Gpu::Commands::GenerateMips{ texture.memory->id } );
    else
        m_driver.Reject( "GenerateMips: the texture was not made for it" );
}

std::uint64_t Transfers::Submit( const Gpu::Commands::Any& command )
{
    const auto list = std::make_shared<Gpu::CommandList>();
    list->Add( command );
    return m_driver.Submit( list );
}

} // namespace D3D11
