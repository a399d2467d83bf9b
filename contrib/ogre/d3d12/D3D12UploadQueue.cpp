#include <contrib/ogre/d3d12/D3D12UploadQueue.h>

#include <cstring>

#include <directx/d3dx12.h>

namespace Ogre
{
namespace
{

constexpr unsigned cUploadsAtOnce = 4;

} // namespace

D3D12UploadQueue::D3D12UploadQueue( ID3D12Device& device )
    : D3D12CommandQueue( device, D3D12_COMMAND_LIST_TYPE_COPY, cUploadsAtOnce )
    , m_sets( cUploadsAtOnce )
{
    for ( unsigned index = 0; index < cUploadsAtOnce; ++index )
    {
        CommandListSet set;
        checkHResult(
            device.CreateCommandAllocator( D3D12_COMMAND_LIST_TYPE_COPY, IID_PPV_ARGS( &set.allocator ) ) );
        checkHResult( device.CreateCommandList(
            0, D3D12_COMMAND_LIST_TYPE_COPY, set.allocator.Get(), nullptr, IID_PPV_ARGS( &set.list ) ) );
        checkHResult( set.list->Close() );
        m_sets.Push( std::move( set ) );
    }
}

template<class Record>
void D3D12UploadQueue::upload( UINT64 size, Record record )
{
    const auto staging = acquireGpuAlloc( size );
    const D3D12Borrowed<CommandListSet> set( m_sets );
    checkHResult( set->allocator->Reset() );
    checkHResult( set->list->Reset( set->allocator.Get(), nullptr ) );
    record( *set->list.Get(), *staging );
    checkHResult( set->list->Close() );
    ID3D12CommandList* const list = set->list.Get();
    waitForFence( executeCommandLists( { &list, 1 } ) );
}

void D3D12UploadQueue::uploadBuffer( ID3D12Resource& buffer, const void* bytes, UINT64 size )
{
    upload( size,
        [&]( ID3D12GraphicsCommandList& list, const D3D12GpuAlloc& staging )
        {
            std::memcpy( staging.bytes, bytes, size );
            list.CopyBufferRegion( &buffer, 0, staging.resource.Get(), 0, size );
        } );
}

void D3D12UploadQueue::uploadTextureSubresources(
    ID3D12Resource& texture, std::span<const D3D12_SUBRESOURCE_DATA> subresources )
{
    const auto count = UINT( subresources.size() );
    upload( GetRequiredIntermediateSize( &texture, 0, count ),
        [&]( ID3D12GraphicsCommandList& list, const D3D12GpuAlloc& staging )
        {
            checkHResult( UpdateSubresources(
                              &list, &texture, staging.resource.Get(), 0, 0, count, subresources.data() )
                              ? S_OK
                              : E_FAIL );
        } );
}

} // namespace Ogre
