#pragma once

#include <platform/d3d12/Child.h>

// The functions of the large interfaces that the engine never calls. Each complains, and does nothing.

namespace D3D12
{

// clang-format off
class RefusingDevice : public Named<ID3D12Device6, ID3D12Device5, ID3D12Device4, ID3D12Device3, ID3D12Device2, ID3D12Device1, ID3D12Device>
{
public:
    UINT GetNodeCount() override { return Refuse( __func__ ), UINT(); }
    void CreateConstantBufferView( const D3D12_CONSTANT_BUFFER_VIEW_DESC*, D3D12_CPU_DESCRIPTOR_HANDLE ) override { Refuse( __func__ ); }
    void CopyDescriptorsSimple( UINT, D3D12_CPU_DESCRIPTOR_HANDLE, D3D12_CPU_DESCRIPTOR_HANDLE, D3D12_DESCRIPTOR_HEAP_TYPE ) override { Refuse( __func__ ); }
    D3D12_HEAP_PROPERTIES GetCustomHeapProperties( UINT, D3D12_HEAP_TYPE ) override { return Refuse( __func__ ), D3D12_HEAP_PROPERTIES(); }
    HRESULT CreateHeap( const D3D12_HEAP_DESC*, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT CreatePlacedResource( ID3D12Heap*, UINT64, const D3D12_RESOURCE_DESC*, D3D12_RESOURCE_STATES, const D3D12_CLEAR_VALUE*, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT CreateReservedResource( const D3D12_RESOURCE_DESC*, D3D12_RESOURCE_STATES, const D3D12_CLEAR_VALUE*, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT CreateSharedHandle( ID3D12DeviceChild*, const SECURITY_ATTRIBUTES*, DWORD, LPCWSTR, HANDLE* ) override { return Refuse( __func__ ); }
    HRESULT OpenSharedHandle( HANDLE, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT OpenSharedHandleByName( LPCWSTR, DWORD, HANDLE* ) override { return Refuse( __func__ ); }
    HRESULT CreateQueryHeap( const D3D12_QUERY_HEAP_DESC*, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT SetStablePowerState( BOOL ) override { return Refuse( __func__ ); }
    HRESULT CreateCommandSignature( const D3D12_COMMAND_SIGNATURE_DESC*, ID3D12RootSignature*, REFIID, void** ) override { return Refuse( __func__ ); }
    void GetResourceTiling( ID3D12Resource*, UINT*, D3D12_PACKED_MIP_INFO*, D3D12_TILE_SHAPE*, UINT*, UINT, D3D12_SUBRESOURCE_TILING* ) override { Refuse( __func__ ); }
    LUID GetAdapterLuid() override { return Refuse( __func__ ), LUID(); }
    HRESULT CreatePipelineLibrary( const void*, SIZE_T, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT SetEventOnMultipleFenceCompletion( ID3D12Fence* const*, const UINT64*, UINT, D3D12_MULTIPLE_FENCE_WAIT_FLAGS, HANDLE ) override { return Refuse( __func__ ); }
    HRESULT SetResidencyPriority( UINT, ID3D12Pageable* const*, const D3D12_RESIDENCY_PRIORITY* ) override { return Refuse( __func__ ); }
    HRESULT CreatePipelineState( const D3D12_PIPELINE_STATE_STREAM_DESC*, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT OpenExistingHeapFromAddress( const void*, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT OpenExistingHeapFromFileMapping( HANDLE, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT EnqueueMakeResident( D3D12_RESIDENCY_FLAGS, UINT, ID3D12Pageable* const*, ID3D12Fence*, UINT64 ) override { return Refuse( __func__ ); }
    HRESULT CreateCommandList1( UINT, D3D12_COMMAND_LIST_TYPE, D3D12_COMMAND_LIST_FLAGS, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT CreateProtectedResourceSession( const D3D12_PROTECTED_RESOURCE_SESSION_DESC*, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT CreateCommittedResource1( const D3D12_HEAP_PROPERTIES*, D3D12_HEAP_FLAGS, const D3D12_RESOURCE_DESC*, D3D12_RESOURCE_STATES, const D3D12_CLEAR_VALUE*, ID3D12ProtectedResourceSession*, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT CreateHeap1( const D3D12_HEAP_DESC*, ID3D12ProtectedResourceSession*, REFIID, void** ) override { return Refuse( __func__ ); }
    HRESULT CreateReservedResource1( const D3D12_RESOURCE_DESC*, D3D12_RESOURCE_STATES, const D3D12_CLEAR_VALUE*, ID3D12ProtectedResourceSession*, REFIID, void** ) override { return Refuse( __func__ ); }
    D3D12_RESOURCE_ALLOCATION_INFO GetResourceAllocationInfo1( UINT, UINT, const D3D12_RESOURCE_DESC*, D3D12_RESOURCE_ALLOCATION_INFO1* ) override { return Refuse( __func__ ), D3D12_RESOURCE_ALLOCATION_INFO(); }
    HRESULT CreateLifetimeTracker( ID3D12LifetimeOwner*, REFIID, void** ) override { return Refuse( __func__ ); }
    void RemoveDevice() override { Refuse( __func__ ); }
    HRESULT EnumerateMetaCommands( UINT*, D3D12_META_COMMAND_DESC* ) override { return Refuse( __func__ ); }
    HRESULT EnumerateMetaCommandParameters( REFGUID, D3D12_META_COMMAND_PARAMETER_STAGE, UINT*, UINT*, D3D12_META_COMMAND_PARAMETER_DESC* ) override { return Refuse( __func__ ); }
    HRESULT CreateMetaCommand( REFGUID, UINT, const void*, SIZE_T, REFIID, void** ) override { return Refuse( __func__ ); }
    D3D12_DRIVER_MATCHING_IDENTIFIER_STATUS CheckDriverMatchingIdentifier( D3D12_SERIALIZED_DATA_TYPE, const D3D12_SERIALIZED_DATA_DRIVER_MATCHING_IDENTIFIER* ) override { return Refuse( __func__ ), D3D12_DRIVER_MATCHING_IDENTIFIER_STATUS(); }
    HRESULT SetBackgroundProcessingMode( D3D12_BACKGROUND_PROCESSING_MODE, D3D12_MEASUREMENTS_ACTION, HANDLE, BOOL* ) override { return Refuse( __func__ ); }
};

class RefusingCommandList : public Child<ID3D12GraphicsCommandList5, ID3D12GraphicsCommandList4, ID3D12GraphicsCommandList3, ID3D12GraphicsCommandList2, ID3D12GraphicsCommandList1, ID3D12GraphicsCommandList, ID3D12CommandList>
{
public:
    using Child::Child;

    void ClearState( ID3D12PipelineState* ) override { Refuse( __func__ ); }
    void CopyTiles( ID3D12Resource*, const D3D12_TILED_RESOURCE_COORDINATE*, const D3D12_TILE_REGION_SIZE*, ID3D12Resource*, UINT64, D3D12_TILE_COPY_FLAGS ) override { Refuse( __func__ ); }
    void ResolveSubresource( ID3D12Resource*, UINT, ID3D12Resource*, UINT, DXGI_FORMAT ) override { Refuse( __func__ ); }
    void OMSetBlendFactor( const FLOAT* ) override { Refuse( __func__ ); }
    void ExecuteBundle( ID3D12GraphicsCommandList* ) override { Refuse( __func__ ); }
    void SetComputeRoot32BitConstant( UINT, UINT, UINT ) override { Refuse( __func__ ); }
    void SetGraphicsRoot32BitConstant( UINT, UINT, UINT ) override { Refuse( __func__ ); }
    void SetComputeRoot32BitConstants( UINT, UINT, const void*, UINT ) override { Refuse( __func__ ); }
    void SetGraphicsRoot32BitConstants( UINT, UINT, const void*, UINT ) override { Refuse( __func__ ); }
    void SOSetTargets( UINT, UINT, const D3D12_STREAM_OUTPUT_BUFFER_VIEW* ) override { Refuse( __func__ ); }
    void ClearUnorderedAccessViewUint( D3D12_GPU_DESCRIPTOR_HANDLE, D3D12_CPU_DESCRIPTOR_HANDLE, ID3D12Resource*, const UINT*, UINT, const D3D12_RECT* ) override { Refuse( __func__ ); }
    void ClearUnorderedAccessViewFloat( D3D12_GPU_DESCRIPTOR_HANDLE, D3D12_CPU_DESCRIPTOR_HANDLE, ID3D12Resource*, const FLOAT*, UINT, const D3D12_RECT* ) override { Refuse( __func__ ); }
    void BeginQuery( ID3D12QueryHeap*, D3D12_QUERY_TYPE, UINT ) override { Refuse( __func__ ); }
    void EndQuery( ID3D12QueryHeap*, D3D12_QUERY_TYPE, UINT ) override { Refuse( __func__ ); }
    void ResolveQueryData( ID3D12QueryHeap*, D3D12_QUERY_TYPE, UINT, UINT, ID3D12Resource*, UINT64 ) override { Refuse( __func__ ); }
    void SetPredication( ID3D12Resource*, UINT64, D3D12_PREDICATION_OP ) override { Refuse( __func__ ); }
    void SetMarker( UINT, const void*, UINT ) override { Refuse( __func__ ); }
    void ExecuteIndirect( ID3D12CommandSignature*, UINT, ID3D12Resource*, UINT64, ID3D12Resource*, UINT64 ) override { Refuse( __func__ ); }
    void AtomicCopyBufferUINT( ID3D12Resource*, UINT64, ID3D12Resource*, UINT64, UINT, ID3D12Resource* const*, const D3D12_SUBRESOURCE_RANGE_UINT64* ) override { Refuse( __func__ ); }
    void AtomicCopyBufferUINT64( ID3D12Resource*, UINT64, ID3D12Resource*, UINT64, UINT, ID3D12Resource* const*, const D3D12_SUBRESOURCE_RANGE_UINT64* ) override { Refuse( __func__ ); }
    void OMSetDepthBounds( FLOAT, FLOAT ) override { Refuse( __func__ ); }
    void SetSamplePositions( UINT, UINT, D3D12_SAMPLE_POSITION* ) override { Refuse( __func__ ); }
    void ResolveSubresourceRegion( ID3D12Resource*, UINT, UINT, UINT, ID3D12Resource*, UINT, D3D12_RECT*, DXGI_FORMAT, D3D12_RESOLVE_MODE ) override { Refuse( __func__ ); }
    void SetViewInstanceMask( UINT ) override { Refuse( __func__ ); }
    void WriteBufferImmediate( UINT, const D3D12_WRITEBUFFERIMMEDIATE_PARAMETER*, const D3D12_WRITEBUFFERIMMEDIATE_MODE* ) override { Refuse( __func__ ); }
    void SetProtectedResourceSession( ID3D12ProtectedResourceSession* ) override { Refuse( __func__ ); }
    void BeginRenderPass( UINT, const D3D12_RENDER_PASS_RENDER_TARGET_DESC*, const D3D12_RENDER_PASS_DEPTH_STENCIL_DESC*, D3D12_RENDER_PASS_FLAGS ) override { Refuse( __func__ ); }
    void EndRenderPass() override { Refuse( __func__ ); }
    void InitializeMetaCommand( ID3D12MetaCommand*, const void*, SIZE_T ) override { Refuse( __func__ ); }
    void ExecuteMetaCommand( ID3D12MetaCommand*, const void*, SIZE_T ) override { Refuse( __func__ ); }
    void EmitRaytracingAccelerationStructurePostbuildInfo( const D3D12_RAYTRACING_ACCELERATION_STRUCTURE_POSTBUILD_INFO_DESC*, UINT, const D3D12_GPU_VIRTUAL_ADDRESS* ) override { Refuse( __func__ ); }
    void CopyRaytracingAccelerationStructure( D3D12_GPU_VIRTUAL_ADDRESS, D3D12_GPU_VIRTUAL_ADDRESS, D3D12_RAYTRACING_ACCELERATION_STRUCTURE_COPY_MODE ) override { Refuse( __func__ ); }
};

class RefusingCommandQueue : public Child<ID3D12CommandQueue, ID3D12Pageable>
{
public:
    using Child::Child;

    void UpdateTileMappings( ID3D12Resource*, UINT, const D3D12_TILED_RESOURCE_COORDINATE*, const D3D12_TILE_REGION_SIZE*, ID3D12Heap*, UINT, const D3D12_TILE_RANGE_FLAGS*, const UINT*, const UINT*, D3D12_TILE_MAPPING_FLAGS ) override { Refuse( __func__ ); }
    void CopyTileMappings( ID3D12Resource*, const D3D12_TILED_RESOURCE_COORDINATE*, ID3D12Resource*, const D3D12_TILED_RESOURCE_COORDINATE*, const D3D12_TILE_REGION_SIZE*, D3D12_TILE_MAPPING_FLAGS ) override { Refuse( __func__ ); }
    void SetMarker( UINT, const void*, UINT ) override { Refuse( __func__ ); }
    void BeginEvent( UINT, const void*, UINT ) override { Refuse( __func__ ); }
    void EndEvent() override { Refuse( __func__ ); }
    HRESULT Wait( ID3D12Fence*, UINT64 ) override { return Refuse( __func__ ); }
    HRESULT GetTimestampFrequency( UINT64* ) override { return Refuse( __func__ ); }
    HRESULT GetClockCalibration( UINT64*, UINT64* ) override { return Refuse( __func__ ); }
};

class RefusingInfoQueue : public Com::Object<ID3D12InfoQueue>
{
public:
    HRESULT SetMessageCountLimit( UINT64 ) override { return Refuse( __func__ ); }
    UINT64 GetNumMessagesAllowedByStorageFilter() override { return Refuse( __func__ ), UINT64(); }
    UINT64 GetNumMessagesDeniedByStorageFilter() override { return Refuse( __func__ ), UINT64(); }
    UINT64 GetNumStoredMessagesAllowedByRetrievalFilter() override { return Refuse( __func__ ), UINT64(); }
    UINT64 GetNumMessagesDiscardedByMessageCountLimit() override { return Refuse( __func__ ), UINT64(); }
    UINT64 GetMessageCountLimit() override { return Refuse( __func__ ), UINT64(); }
    HRESULT AddStorageFilterEntries( D3D12_INFO_QUEUE_FILTER* ) override { return Refuse( __func__ ); }
    HRESULT GetStorageFilter( D3D12_INFO_QUEUE_FILTER*, SIZE_T* ) override { return Refuse( __func__ ); }
    void ClearStorageFilter() override { Refuse( __func__ ); }
    HRESULT PushEmptyStorageFilter() override { return Refuse( __func__ ); }
    HRESULT PushCopyOfStorageFilter() override { return Refuse( __func__ ); }
    void PopStorageFilter() override { Refuse( __func__ ); }
    UINT GetStorageFilterStackSize() override { return Refuse( __func__ ), UINT(); }
    HRESULT AddRetrievalFilterEntries( D3D12_INFO_QUEUE_FILTER* ) override { return Refuse( __func__ ); }
    HRESULT GetRetrievalFilter( D3D12_INFO_QUEUE_FILTER*, SIZE_T* ) override { return Refuse( __func__ ); }
    void ClearRetrievalFilter() override { Refuse( __func__ ); }
    HRESULT PushEmptyRetrievalFilter() override { return Refuse( __func__ ); }
    HRESULT PushCopyOfRetrievalFilter() override { return Refuse( __func__ ); }
    HRESULT PushRetrievalFilter( D3D12_INFO_QUEUE_FILTER* ) override { return Refuse( __func__ ); }
    void PopRetrievalFilter() override { Refuse( __func__ ); }
    UINT GetRetrievalFilterStackSize() override { return Refuse( __func__ ), UINT(); }
    HRESULT AddMessage( D3D12_MESSAGE_CATEGORY, D3D12_MESSAGE_SEVERITY, D3D12_MESSAGE_ID, LPCSTR ) override { return Refuse( __func__ ); }
    HRESULT AddApplicationMessage( D3D12_MESSAGE_SEVERITY, LPCSTR ) override { return Refuse( __func__ ); }
    HRESULT SetBreakOnCategory( D3D12_MESSAGE_CATEGORY, BOOL ) override { return Refuse( __func__ ); }
    HRESULT SetBreakOnID( D3D12_MESSAGE_ID, BOOL ) override { return Refuse( __func__ ); }
    BOOL GetBreakOnCategory( D3D12_MESSAGE_CATEGORY ) override { return Refuse( __func__ ), BOOL(); }
    BOOL GetBreakOnSeverity( D3D12_MESSAGE_SEVERITY ) override { return Refuse( __func__ ), BOOL(); }
    BOOL GetBreakOnID( D3D12_MESSAGE_ID ) override { return Refuse( __func__ ), BOOL(); }
    void SetMuteDebugOutput( BOOL ) override { Refuse( __func__ ); }
    BOOL GetMuteDebugOutput() override { return Refuse( __func__ ), BOOL(); }
};
// clang-format on

} // namespace D3D12
