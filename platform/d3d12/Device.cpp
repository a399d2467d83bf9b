#include <platform/d3d12/CommandList.h>
#include <platform/d3d12/CommandQueue.h>
#include <platform/d3d12/Diagnostics.h>
#include <platform/d3d12/Pipelines.h>
#include <platform/d3d12/Resources.h>

namespace D3D12
{
namespace
{

/// Clears the answer to a question about features, and lets a function fill it in.
template<class Answer, class Function>
HRESULT Tell( void* data, UINT size, Function fill )
{
    if ( size != sizeof( Answer ) )
        return E_INVALIDARG;
    fill( *static_cast<Answer*>( data ) = {} );
    return S_OK;
}

class Device final : public RefusingDevice
{
public:
    explicit Device( Gpu::Card& card )
        : m_gpu( std::make_shared<Gpu::Device>( card, Gpu::Device::CallerKeepsOrder ) )
    {
    }

    HRESULT QueryInterface( REFIID iid, void** object ) override
    {
        if ( iid == __uuidof( ID3D12InfoQueue ) && m_debugLayer )
            return CreateInfoQueue( AsParent(), iid, object );
        if ( iid == __uuidof( ID3D12DeviceRemovedExtendedData ) && ( m_debugLayer || m_breadcrumbs ) )
            return CreateRemovedData( AsParent(), iid, object );
        return RefusingDevice::QueryInterface( iid, object );
    }

    HRESULT GetDeviceRemovedReason() override { return m_gpu->card.lost ? DXGI_ERROR_DEVICE_HUNG : S_OK; }

    HRESULT CheckFeatureSupport( D3D12_FEATURE feature, void* data, UINT size ) override
    {
        const Gpu::Card& card = m_gpu->card;
        if ( const HRESULT failure = Gpu::GetMachine().TakeFailure( __func__ ) )
            return failure;
        switch ( feature )
        {
        case D3D12_FEATURE_SHADER_MODEL: // what the card has never heard of is an error
            return UINT( static_cast<D3D12_FEATURE_DATA_SHADER_MODEL*>( data )->HighestShaderModel ) >
                           card.shaderModel
                       ? E_INVALIDARG
                       : S_OK;
        case D3D12_FEATURE_ROOT_SIGNATURE:
            return Tell<D3D12_FEATURE_DATA_ROOT_SIGNATURE>( data, size,
                [&]( auto& answer )
                { answer.HighestVersion = D3D_ROOT_SIGNATURE_VERSION( card.rootSignatureVersion ); } );
        case D3D12_FEATURE_D3D12_OPTIONS:
            return Tell<D3D12_FEATURE_DATA_D3D12_OPTIONS>( data, size,
                [&]( auto& answer )
                {
                    answer.MinPrecisionSupport = card.minPrecision16
                                                     ? D3D12_SHADER_MIN_PRECISION_SUPPORT_16_BIT
                                                     : D3D12_SHADER_MIN_PRECISION_SUPPORT_NONE;
                } );
        case D3D12_FEATURE_D3D12_OPTIONS5:
            return Tell<D3D12_FEATURE_DATA_D3D12_OPTIONS5>( data, size,
                [&]( auto& answer )
                {
                    answer.RaytracingTier =
                        card.rayTracing ? D3D12_RAYTRACING_TIER_1_0 : D3D12_RAYTRACING_TIER_NOT_SUPPORTED;
                } );
        case D3D12_FEATURE_D3D12_OPTIONS6:
            return Tell<D3D12_FEATURE_DATA_D3D12_OPTIONS6>( data, size,
                [&]( auto& answer )
                {
                    answer.VariableShadingRateTier = card.shadingRateTileSize
                                                         ? D3D12_VARIABLE_SHADING_RATE_TIER_2
                                                         : D3D12_VARIABLE_SHADING_RATE_TIER_1;
                    answer.ShadingRateImageTileSize = card.shadingRateTileSize;
                } );
        default:
            return Refuse( "That question about features" );
        }
    }

    // Objects

    HRESULT CreateCommandQueue(
        const D3D12_COMMAND_QUEUE_DESC* description, REFIID iid, void** queue ) override
    {
        return Create<CommandQueue>( __func__, iid, queue, *description );
    }

    HRESULT CreateCommandAllocator( D3D12_COMMAND_LIST_TYPE, REFIID iid, void** allocator ) override
    {
        return Create<CommandAllocator>( __func__, iid, allocator );
    }

    HRESULT CreateCommandList( UINT, D3D12_COMMAND_LIST_TYPE type, ID3D12CommandAllocator* allocator,
        ID3D12PipelineState*, REFIID iid, void** list ) override
    {
        return Create<CommandList>( __func__, iid, list, type, allocator );
    }

    HRESULT CreateFence( UINT64 value, D3D12_FENCE_FLAGS, REFIID iid, void** fence ) override
    {
        return Create<Fence>( __func__, iid, fence, value );
    }

    HRESULT CreateRootSignature(
        UINT, const void* serialized, SIZE_T size, REFIID iid, void** signature ) override
    {
        return Create<RootSignature>( __func__, iid, signature, serialized, size );
    }

    HRESULT CreateGraphicsPipelineState(
        const D3D12_GRAPHICS_PIPELINE_STATE_DESC* description, REFIID iid, void** state ) override
    {
        const HRESULT failure = m_gpu->Enter( __func__ );
        return failure ? failure : CreatePipeline( AsParent(), *description, iid, state );
    }

    HRESULT CreateComputePipelineState(
        const D3D12_COMPUTE_PIPELINE_STATE_DESC* description, REFIID iid, void** state ) override
    {
        const HRESULT failure = m_gpu->Enter( __func__ );
        return failure ? failure : CreatePipeline( AsParent(), *description, iid, state );
    }

    HRESULT CreateStateObject( const D3D12_STATE_OBJECT_DESC* description, REFIID iid, void** state ) override
    {
        const HRESULT failure = m_gpu->Enter( __func__ );
        return failure ? failure : CreatePipeline( AsParent(), *description, iid, state );
    }

    HRESULT CreateDescriptorHeap(
        const D3D12_DESCRIPTOR_HEAP_DESC* description, REFIID iid, void** heap ) override
    {
        const HRESULT failure = m_gpu->Enter( __func__ );
        return failure ? failure : DescriptorHeap::Create( AsParent(), *description, iid, heap );
    }

    HRESULT CreateCommittedResource( const D3D12_HEAP_PROPERTIES* heap, D3D12_HEAP_FLAGS,
        const D3D12_RESOURCE_DESC* description, D3D12_RESOURCE_STATES state, const D3D12_CLEAR_VALUE*,
        REFIID iid, void** resource ) override
    {
        const HRESULT failure = m_gpu->Enter( __func__ );
        return failure ? failure
                       : Resource::Create( AsParent(), heap->Type, *description, state, iid, resource );
    }

    // Descriptors

    UINT GetDescriptorHandleIncrementSize( D3D12_DESCRIPTOR_HEAP_TYPE ) override
    {
        return sizeof( Gpu::Descriptor );
    }

    void CreateShaderResourceView( ID3D12Resource* resource, const D3D12_SHADER_RESOURCE_VIEW_DESC* view,
        D3D12_CPU_DESCRIPTOR_HANDLE at ) override
    {
        GetDescriptor( at ) = Describe( *m_gpu, resource, view );
    }

    void CreateUnorderedAccessView( ID3D12Resource* resource, ID3D12Resource*,
        const D3D12_UNORDERED_ACCESS_VIEW_DESC* view, D3D12_CPU_DESCRIPTOR_HANDLE at ) override
    {
        GetDescriptor( at ) = Describe( *m_gpu, resource, view );
    }

    void CreateRenderTargetView( ID3D12Resource* resource, const D3D12_RENDER_TARGET_VIEW_DESC* view,
        D3D12_CPU_DESCRIPTOR_HANDLE at ) override
    {
        GetDescriptor( at ) = Describe( *m_gpu, resource, view );
    }

    void CreateDepthStencilView( ID3D12Resource* resource, const D3D12_DEPTH_STENCIL_VIEW_DESC* view,
        D3D12_CPU_DESCRIPTOR_HANDLE at ) override
    {
        GetDescriptor( at ) = Describe( *m_gpu, resource, view );
    }

    void CreateSampler( const D3D12_SAMPLER_DESC* sampler, D3D12_CPU_DESCRIPTOR_HANDLE at ) override
    {
        GetDescriptor( at ) = Describe( *sampler );
    }

    void CopyDescriptors( UINT targetCount, const D3D12_CPU_DESCRIPTOR_HANDLE* targets,
        const UINT* targetSizes, UINT sourceCount, const D3D12_CPU_DESCRIPTOR_HANDLE* sources,
        const UINT* sourceSizes, D3D12_DESCRIPTOR_HEAP_TYPE ) override
    {
        UINT target = 0;
        UINT filled = 0;
        for ( UINT source = 0; source < sourceCount; ++source )
            for ( UINT index = 0; index < ( sourceSizes ? sourceSizes[source] : 1 ); ++index )
            {
                if ( target == targetCount || !sources[source].ptr )
                    return m_gpu->Complain(
                        "CopyDescriptors: a handle is null, or there are more sources than targets" );
                ( &GetDescriptor( targets[target] ) )[filled] = ( &GetDescriptor( sources[source] ) )[index];
                if ( ++filled == ( targetSizes ? targetSizes[target] : 1 ) )
                    ++target, filled = 0;
            }
    }

    // Memory

    HRESULT MakeResident( UINT count, ID3D12Pageable* const* objects ) override
    {
        return SetResident( __func__, { objects, count }, true );
    }

    HRESULT Evict( UINT count, ID3D12Pageable* const* objects ) override
    {
        return SetResident( __func__, { objects, count }, false );
    }

    D3D12_RESOURCE_ALLOCATION_INFO GetResourceAllocationInfo(
        UINT, UINT count, const D3D12_RESOURCE_DESC* descriptions ) override
    {
        D3D12_RESOURCE_ALLOCATION_INFO info{ 0, D3D12_DEFAULT_RESOURCE_PLACEMENT_ALIGNMENT };
        for ( const D3D12_RESOURCE_DESC& description : std::span( descriptions, count ) )
        {
            const Gpu::ResourceDesc whole = ToGpu( description );
            for ( UINT index = 0; index < whole.slices * whole.levels; ++index )
                info.SizeInBytes += Gpu::DescribeSubresource( whole, index ).GetSize();
        }
        return info;
    }

    void GetCopyableFootprints( const D3D12_RESOURCE_DESC* description, UINT first, UINT count,
        UINT64 baseOffset, D3D12_PLACED_SUBRESOURCE_FOOTPRINT* layouts, UINT* rows, UINT64* rowSizes,
        UINT64* total ) override
    {
        const Gpu::ResourceDesc whole = ToGpu( *description, Gpu::Heap::Upload );
        const UINT edge = Gpu::GetBlock( whole.format ).edge;
        UINT64 end = 0;
        for ( UINT index = 0; index < count; ++index )
        {
            const Gpu::Subresource level = Gpu::DescribeSubresource( whole, first + index );
            const UINT64 offset = Gpu::AlignUp( end, D3D12_TEXTURE_DATA_PLACEMENT_ALIGNMENT );
            if ( layouts )
                layouts[index] = {
                    baseOffset + offset, { whole.format, UINT( Gpu::AlignUp( level.width, edge ) ),
                                             level.rows * edge, level.depth, UINT( level.rowPitch ) } };
            if ( rows )
                rows[index] = level.rows;
            if ( rowSizes )
                rowSizes[index] = level.rowBytes;
            end =
                offset + level.GetSize() - ( level.rowPitch - level.rowBytes ); // the last row is not padded
        }
        if ( total )
            *total = end;
    }

    void GetRaytracingAccelerationStructurePrebuildInfo(
        const D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_INPUTS* inputs,
        D3D12_RAYTRACING_ACCELERATION_STRUCTURE_PREBUILD_INFO* info ) override
    {
        UINT64 count = inputs->NumDescs;
        if ( inputs->Type == D3D12_RAYTRACING_ACCELERATION_STRUCTURE_TYPE_BOTTOM_LEVEL && count > 0 )
        {
            const D3D12_RAYTRACING_GEOMETRY_TRIANGLES_DESC& mesh = inputs->pGeometryDescs->Triangles;
            count = ( mesh.IndexFormat == DXGI_FORMAT_UNKNOWN ? mesh.VertexCount : mesh.IndexCount ) / 3;
        }
        const UINT64 size = Gpu::GetStructureSize( count );
        *info = { size, size,
            inputs->Flags & D3D12_RAYTRACING_ACCELERATION_STRUCTURE_BUILD_FLAG_ALLOW_UPDATE ? size : 0 };
    }

private:
    Parent AsParent() { return { this, *m_gpu }; }

    template<class Class, class... Arguments>
    HRESULT Create( const char* function, REFIID iid, void** object, const Arguments&... arguments )
    {
        const HRESULT failure = m_gpu->Enter( function );
        return failure ? failure : Com::Create<Class>( iid, object, AsParent(), arguments... );
    }

    HRESULT SetResident( const char* function, std::span<ID3D12Pageable* const> objects, bool resident )
    {
        if ( const HRESULT failure = m_gpu->Enter( function ) )
            return failure;
        for ( ID3D12Pageable* object : objects )
            if ( auto* resource = dynamic_cast<Resource*>( object ) )
                m_gpu->SetResident( Resource::Get( resource ), resident );
        return S_OK;
    }

    const std::shared_ptr<Gpu::Device> m_gpu;
    const bool m_debugLayer = Gpu::GetMachine().debugLayer;
    const bool m_breadcrumbs = Gpu::GetMachine().breadcrumbs;
};

} // namespace
} // namespace D3D12

HRESULT D3D12CreateDevice( IUnknown* adapter, D3D_FEATURE_LEVEL, REFIID iid, void** device )
{
    Gpu::Card* card = Dxgi::FindCard( adapter );
    if ( !card || !card->direct3D12 || card->lost )
        return DXGI_ERROR_UNSUPPORTED;
    if ( !device )
        return S_FALSE; // only asked whether it could
    const HRESULT failure = Gpu::GetMachine().TakeFailure( __func__ );
    return failure ? failure : Com::Create<D3D12::Device>( iid, device, *card );
}
