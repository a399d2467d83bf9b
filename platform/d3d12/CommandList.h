#pragma once

#include <platform/d3d12/Refusals.h>
#include <platform/d3d12/RootSignature.h>

namespace D3D12
{

/// Owns the memory of what is recorded with it.
class CommandAllocator final : public Child<ID3D12CommandAllocator, ID3D12Pageable>
{
public:
    using Child::Child;

    ~CommandAllocator() override { Reclaim( "released" ); }

    HRESULT Reset() override;

    /// An empty list, which lives until the next Reset.
    std::shared_ptr<Gpu::CommandList> TakeList();

    bool recording = false;

private:
    void Reclaim( const char* how );

    std::vector<std::shared_ptr<Gpu::CommandList>> m_lists;
    std::size_t m_taken = 0;
};

/// Turns each call into commands of the software GPU.
class CommandList final : public RefusingCommandList
{
public:
    CommandList( const Parent& parent, D3D12_COMMAND_LIST_TYPE type, ID3D12CommandAllocator* allocator );
    ~CommandList() override;

    /// Null while it is open.
    std::shared_ptr<Gpu::CommandList> GetClosedList() const { return m_open ? nullptr : m_list; }

    D3D12_COMMAND_LIST_TYPE GetType() override { return m_type; }

    HRESULT Close() override;
    HRESULT Reset( ID3D12CommandAllocator* allocator, ID3D12PipelineState* pipeline ) override;
    void BeginEvent( UINT metadata, const void* data, UINT size ) override;
    void EndEvent() override;

    // Transfers
    void ResourceBarrier( UINT count, const D3D12_RESOURCE_BARRIER* barriers ) override;
    void CopyBufferRegion(
        ID3D12Resource* to, UINT64 toOffset, ID3D12Resource* from, UINT64 fromOffset, UINT64 size ) override;
    void CopyTextureRegion( const D3D12_TEXTURE_COPY_LOCATION* to, UINT x, UINT y, UINT z,
        const D3D12_TEXTURE_COPY_LOCATION* from, const D3D12_BOX* box ) override;
    void CopyResource( ID3D12Resource* to, ID3D12Resource* from ) override;
    void ClearRenderTargetView(
        D3D12_CPU_DESCRIPTOR_HANDLE view, const FLOAT colour[4], UINT, const D3D12_RECT* ) override;
    void ClearDepthStencilView( D3D12_CPU_DESCRIPTOR_HANDLE view, D3D12_CLEAR_FLAGS flags, FLOAT depth,
        UINT8 stencil, UINT, const D3D12_RECT* ) override;
    void DiscardResource( ID3D12Resource* resource, const D3D12_DISCARD_REGION* ) override;

    // Bindings
    void SetPipelineState( ID3D12PipelineState* pipeline ) override;
    void SetPipelineState1( ID3D12StateObject* pipeline ) override;
    void SetDescriptorHeaps( UINT count, ID3D12DescriptorHeap* const* heaps ) override;

    void SetGraphicsRootSignature( ID3D12RootSignature* signature ) override
    {
        SetSignature( m_graphics, signature );
    }

    void SetComputeRootSignature( ID3D12RootSignature* signature ) override
    {
        SetSignature( m_compute, signature );
    }

    // clang-format off
    void SetGraphicsRootDescriptorTable( UINT at, D3D12_GPU_DESCRIPTOR_HANDLE table ) override { SetTable( m_graphics, at, table.ptr ); }
    void SetComputeRootDescriptorTable( UINT at, D3D12_GPU_DESCRIPTOR_HANDLE table ) override { SetTable( m_compute, at, table.ptr ); }
    void SetGraphicsRootConstantBufferView( UINT at, UINT64 address ) override { SetView( m_graphics, at, Gpu::Register::Constants, address ); }
    void SetComputeRootConstantBufferView( UINT at, UINT64 address ) override { SetView( m_compute, at, Gpu::Register::Constants, address ); }
    void SetGraphicsRootShaderResourceView( UINT at, UINT64 address ) override { SetView( m_graphics, at, Gpu::Register::Read, address ); }
    void SetComputeRootShaderResourceView( UINT at, UINT64 address ) override { SetView( m_compute, at, Gpu::Register::Read, address ); }
    void SetGraphicsRootUnorderedAccessView( UINT at, UINT64 address ) override { SetView( m_graphics, at, Gpu::Register::Unordered, address ); }
    void SetComputeRootUnorderedAccessView( UINT at, UINT64 address ) override { SetView( m_compute, at, Gpu::Register::Unordered, address ); }

    // clang-format on
    void IASetPrimitiveTopology( D3D12_PRIMITIVE_TOPOLOGY topology ) override;
    void IASetVertexBuffers( UINT first, UINT count, const D3D12_VERTEX_BUFFER_VIEW* views ) override;
    void IASetIndexBuffer( const D3D12_INDEX_BUFFER_VIEW* view ) override;
    void RSSetViewports( UINT, const D3D12_VIEWPORT* viewport ) override;
    void RSSetScissorRects( UINT, const D3D12_RECT* rectangle ) override;
    void RSSetShadingRate( D3D12_SHADING_RATE, const D3D12_SHADING_RATE_COMBINER* combiners ) override;
    void RSSetShadingRateImage( ID3D12Resource* image ) override;
    void OMSetStencilRef( UINT value ) override;
    void OMSetRenderTargets( UINT count, const D3D12_CPU_DESCRIPTOR_HANDLE* views, BOOL inOneRange,
        const D3D12_CPU_DESCRIPTOR_HANDLE* depth ) override;

    // Work
    void DrawInstanced( UINT count, UINT instances, UINT first, UINT ) override;
    void DrawIndexedInstanced( UINT count, UINT instances, UINT first, INT baseVertex, UINT ) override;
    void Dispatch( UINT x, UINT y, UINT z ) override;
    void DispatchRays( const D3D12_DISPATCH_RAYS_DESC* rays ) override;
    void BuildRaytracingAccelerationStructure(
        const D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_DESC* build, UINT,
        const D3D12_RAYTRACING_ACCELERATION_STRUCTURE_POSTBUILD_INFO_DESC* ) override;

private:
    /// Graphics and compute have a root signature each.
    struct Root
    {
        std::span<const Gpu::Stage> stages;
        const RootSignature* signature = nullptr;
    };

    template<class Command>
    void Add( const Command& command )
    {
        if ( m_open )
            m_list->Add( command );
        else
            m_parent.gpu.Complain( "A closed command list was recorded into" );
    }

    void SetSignature( Root& root, ID3D12RootSignature* signature );
    const RootSignature::Parameter* FindParameter( const Root& root, UINT index, bool table );
    void SetArgument( const Root& root, const RootSignature::Parameter& parameter, Gpu::Address address );
    void SetTable( const Root& root, UINT index, Gpu::Address address );
    void SetView( const Root& root, UINT index, Gpu::Register kind, Gpu::Address address );
    void CheckSignature( const Root& root );

    const D3D12_COMMAND_LIST_TYPE m_type;
    ComPtr<CommandAllocator> m_allocator;
    std::shared_ptr<Gpu::CommandList> m_list;
    bool m_open = false;

    Root m_graphics;
    Root m_compute;
    const ID3D12RootSignature* m_pipelineSignature = nullptr;
    std::array<Gpu::Elements, 2> m_heaps; ///< of views and of samplers
};

} // namespace D3D12
