#include <platform/d3d12/CommandList.h>

#include <platform/d3d12/Pipelines.h>
#include <platform/d3d12/Resources.h>

namespace D3D12
{

using namespace Gpu::Commands;

namespace
{

constexpr Gpu::Stage cGraphicsStages[] = { Gpu::Stage::Vertex, Gpu::Stage::Pixel, Gpu::Stage::Geometry };
constexpr Gpu::Stage cComputeStages[] = { Gpu::Stage::Compute };

Gpu::ResourceId GetId( ID3D12Resource* resource )
{
    return resource ? Resource::Get( resource ).id : 0;
}

/// The software GPU keeps one state for a resource. Where there is a stencil it is that of the depth, and the stencil
/// stays writable.
bool ChangesKeptState( const D3D12_RESOURCE_TRANSITION_BARRIER& transition )
{
    if ( !transition.pResource )
        return true; // complained of when it runs
    const Gpu::Resource& resource = Resource::Get( transition.pResource );
    if ( transition.Subresource != D3D12_RESOURCE_BARRIER_ALL_SUBRESOURCES )
        return transition.Subresource == 0 && resource.subresources.size() == 1;
    const DXGI_FORMAT format = resource.description.format;
    return format != DXGI_FORMAT_R24G8_TYPELESS && format != DXGI_FORMAT_R32G8X24_TYPELESS;
}

UINT64 GetIndexSize( DXGI_FORMAT format )
{
    return format == DXGI_FORMAT_R32_UINT ? 4 : 2;
}

Gpu::Place GetPlace( const D3D12_TEXTURE_COPY_LOCATION& location, UINT x, UINT y, UINT z )
{
    Gpu::Place place{ GetId( location.pResource ), 0, UINT16( x ), UINT16( y ), UINT16( z ) };
    if ( location.Type == D3D12_TEXTURE_COPY_TYPE_SUBRESOURCE_INDEX )
    {
        place.subresource = location.SubresourceIndex;
        return place;
    }
    const D3D12_SUBRESOURCE_FOOTPRINT& footprint = location.PlacedFootprint.Footprint;
    place.rowPitch = footprint.RowPitch;
    place.slicePitch = footprint.RowPitch * ( footprint.Height / Gpu::GetBlock( footprint.Format ).edge );
    place.offset = location.PlacedFootprint.Offset;
    return place;
}

D3D12_BOX GetWholeBox( const D3D12_TEXTURE_COPY_LOCATION& location )
{
    if ( location.Type == D3D12_TEXTURE_COPY_TYPE_PLACED_FOOTPRINT )
    {
        const D3D12_SUBRESOURCE_FOOTPRINT& footprint = location.PlacedFootprint.Footprint;
        return { 0, 0, 0, footprint.Width, footprint.Height, footprint.Depth };
    }
    const auto level = Gpu::DescribeSubresource(
        Resource::Get( location.pResource ).description, location.SubresourceIndex );
    return { 0, 0, 0, level.width, level.height, level.depth };
}

} // namespace

HRESULT CommandAllocator::Reset()
{
    if ( recording )
        return Reject( m_parent.gpu, "A command allocator was reset while a list records with it" );
    Reclaim( "reset" );
    return Gpu::GetMachine().TakeFailure( __func__ );
}

void CommandAllocator::Reclaim( const char* how )
{
    const auto isInUse = []( const auto& list ) { return list->submissions > 0; };
    if ( std::erase_if( m_lists, isInUse ) > 0 && !m_parent.gpu.card.lost )
        m_parent.gpu.Complain( std::string( "A command allocator was " ) + how + " while the card reads it" );
    m_taken = 0;
}

std::shared_ptr<Gpu::CommandList> CommandAllocator::TakeList()
{
    if ( m_taken == m_lists.size() )
        m_lists.push_back( std::make_shared<Gpu::CommandList>() );
    m_lists[m_taken]->Clear();
    return m_lists[m_taken++];
}

CommandList::CommandList(
    const Parent& parent, D3D12_COMMAND_LIST_TYPE type, ID3D12CommandAllocator* allocator )
    : RefusingCommandList( parent )
    , m_type( type )
{
    Reset( allocator, nullptr );
}

CommandList::~CommandList()
{
    if ( m_open )
        m_allocator->recording = false;
}

HRESULT CommandList::Close()
{
    if ( !m_open )
        return Reject( m_parent.gpu, "A closed command list was closed" );
    m_open = m_allocator->recording = false;
    return Gpu::GetMachine().TakeFailure( __func__ );
}

HRESULT CommandList::Reset( ID3D12CommandAllocator* allocator, ID3D12PipelineState* pipeline )
{
    if ( m_open || static_cast<CommandAllocator*>( allocator )->recording )
        return Reject(
            m_parent.gpu, "A command list was reset while it, or another with its allocator, was open" );
    m_allocator = static_cast<CommandAllocator*>( allocator );
    m_list = m_allocator->TakeList();
    m_open = m_allocator->recording = true;
    m_graphics = { cGraphicsStages };
    m_compute = { cComputeStages };
    m_pipelineSignature = nullptr;
    m_heaps = {};
    if ( pipeline )
        SetPipelineState( pipeline );
    return S_OK;
}

void CommandList::BeginEvent( UINT, const void* data, UINT size )
{
    if ( m_open )
        m_list->BeginEvent( { static_cast<const char*>( data ), size } );
}

void CommandList::EndEvent()
{
    Add( Gpu::Commands::EndEvent{} );
}

void CommandList::ResourceBarrier( UINT count, const D3D12_RESOURCE_BARRIER* barriers )
{
    for ( const D3D12_RESOURCE_BARRIER& barrier : std::span( barriers, count ) )
        if ( barrier.Type == D3D12_RESOURCE_BARRIER_TYPE_UAV )
            Add( OrderWrites{ GetId( barrier.UAV.pResource ) } );
        else if ( barrier.Type == D3D12_RESOURCE_BARRIER_TYPE_TRANSITION &&
                  ChangesKeptState( barrier.Transition ) )
            Add( Transition{ GetId( barrier.Transition.pResource ), UINT( barrier.Transition.StateBefore ),
                UINT( barrier.Transition.StateAfter ) } );
        else
            Refuse( "A barrier for aliasing, for one subresource of several or for a stencil" );
}

void CommandList::CopyBufferRegion(
    ID3D12Resource* to, UINT64 toOffset, ID3D12Resource* from, UINT64 fromOffset, UINT64 size )
{
    Add(
        CopyBytes{ to->GetGPUVirtualAddress() + toOffset, from->GetGPUVirtualAddress() + fromOffset, size } );
}

void CommandList::CopyTextureRegion( const D3D12_TEXTURE_COPY_LOCATION* to, UINT x, UINT y, UINT z,
    const D3D12_TEXTURE_COPY_LOCATION* from, const D3D12_BOX* box )
{
    const D3D12_BOX part = box ? *box : GetWholeBox( *from );
    const CopyTexels copy{ GetPlace( *to, x, y, z ), GetPlace( *from, part.left, part.top, part.front ),
        part.right - part.left, part.bottom - part.top, part.back - part.front };
    for ( const Gpu::Place& place : { copy.to, copy.from } )
        if ( place.rowPitch % D3D12_TEXTURE_DATA_PITCH_ALIGNMENT != 0 ||
             place.offset % D3D12_TEXTURE_DATA_PLACEMENT_ALIGNMENT != 0 )
            m_parent.gpu.Complain( "CopyTextureRegion: a footprint is not aligned" );
    Add( copy );
}

void CommandList::CopyResource( ID3D12Resource* to, ID3D12Resource* from )
{
    const Gpu::Resource& source = Resource::Get( from );
    if ( source.IsBuffer() )
        return CopyBufferRegion( to, 0, from, 0, source.GetSize() );
    for ( UINT index = 0; const Gpu::Subresource& level : source.subresources )
    {
        Add( CopyTexels{
            { GetId( to ), index }, { source.id, index }, level.width, level.height, level.depth } );
        ++index;
    }
}

void CommandList::ClearRenderTargetView(
    D3D12_CPU_DESCRIPTOR_HANDLE view, const FLOAT colour[4], UINT, const D3D12_RECT* )
{
    Add( Clear{
        GetDescriptor( view ), { colour[0], colour[1], colour[2], colour[3] }, 0xF, Gpu::RenderTarget } );
}

void CommandList::ClearDepthStencilView( D3D12_CPU_DESCRIPTOR_HANDLE view, D3D12_CLEAR_FLAGS flags,
    FLOAT depth, UINT8 stencil, UINT, const D3D12_RECT* )
{
    Add( Clear{ GetDescriptor( view ), { depth, float( stencil ) }, UINT( flags ), Gpu::DepthWrite } );
}

void CommandList::DiscardResource( ID3D12Resource* resource, const D3D12_DISCARD_REGION* region )
{
    Add( Discard{ GetId( resource ), region ? region->FirstSubresource : 0 } );
}

void CommandList::SetPipelineState( ID3D12PipelineState* pipeline )
{
    m_pipelineSignature = static_cast<PipelineState*>( pipeline )->rootSignature.Get();
    Add( SetPipeline{ static_cast<PipelineState*>( pipeline )->id } );
}

void CommandList::SetPipelineState1( ID3D12StateObject* pipeline )
{
    m_pipelineSignature = static_cast<StateObject*>( pipeline )->rootSignature.Get();
    Add( SetPipeline{ static_cast<StateObject*>( pipeline )->id } );
}

void CommandList::SetDescriptorHeaps( UINT count, ID3D12DescriptorHeap* const* heaps )
{
    const auto before = std::exchange( m_heaps, {} );
    for ( ID3D12DescriptorHeap* heap : std::span( heaps, count ) )
        m_heaps[heap->GetDesc().Type == D3D12_DESCRIPTOR_HEAP_TYPE_SAMPLER] = {
            heap->GetGPUDescriptorHandleForHeapStart().ptr,
            heap->GetDesc().NumDescriptors * sizeof( Gpu::Descriptor ) };

    // Other heaps take all tables with them.
    for ( const Root* root : { &m_graphics, &m_compute } )
        if ( root->signature &&
             ( before[0].address != m_heaps[0].address || before[1].address != m_heaps[1].address ) )
            for ( const RootSignature::Parameter& parameter : root->signature->parameters )
                if ( parameter.argument.table )
                    SetArgument( *root, parameter, 0 );
}

void CommandList::SetSignature( Root& root, ID3D12RootSignature* signature )
{
    if ( std::exchange( root.signature, static_cast<RootSignature*>( signature ) ) != signature )
        for ( const Gpu::Stage stage : root.stages )
            Add( UnbindAll{ stage } );
}

const RootSignature::Parameter* CommandList::FindParameter( const Root& root, UINT index, bool table )
{
    if ( root.signature && index < root.signature->parameters.size() &&
         root.signature->parameters[index].argument.table == table )
        return &root.signature->parameters[index];
    m_parent.gpu.Complain( "The root signature has no such parameter at " + std::to_string( index ) );
    return nullptr;
}

void CommandList::SetArgument(
    const Root& root, const RootSignature::Parameter& parameter, Gpu::Address address )
{
    for ( const Gpu::Stage stage : root.stages )
        if ( parameter.IsVisibleIn( stage ) )
            Add( BindArgument{ stage, parameter.argument, address } );
}

void CommandList::SetTable( const Root& root, UINT index, Gpu::Address address )
{
    const RootSignature::Parameter* parameter = FindParameter( root, index, true );
    if ( !parameter )
        return;
    const Gpu::Elements& heap = m_heaps[parameter->argument.kind == Gpu::Register::Sampler];
    if ( address - heap.address >= heap.size )
        return m_parent.gpu.Complain( "A descriptor table lies outside the heaps that are set" );
    SetArgument( root, *parameter, address );
}

void CommandList::SetView( const Root& root, UINT index, Gpu::Register kind, Gpu::Address address )
{
    const RootSignature::Parameter* parameter = FindParameter( root, index, false );
    if ( parameter && parameter->argument.kind != kind )
        m_parent.gpu.Complain( "Root parameter " + std::to_string( index ) + " is a view of another kind" );
    else if ( parameter )
        SetArgument( root, *parameter, address );
}

void CommandList::IASetPrimitiveTopology( D3D12_PRIMITIVE_TOPOLOGY topology )
{
    Add( SetTopology{ topology } );
}

void CommandList::IASetVertexBuffers( UINT first, UINT count, const D3D12_VERTEX_BUFFER_VIEW* views )
{
    if ( first + count > Gpu::cMaxVertexBuffers )
        return m_parent.gpu.Complain( "IASetVertexBuffers: there are not so many slots" );
    for ( const D3D12_VERTEX_BUFFER_VIEW& view : std::span( views, count ) )
        Add( SetVertexBuffer{ first++, { view.BufferLocation, view.SizeInBytes, view.StrideInBytes } } );
}

void CommandList::IASetIndexBuffer( const D3D12_INDEX_BUFFER_VIEW* view )
{
    Add( SetIndexBuffer{
        view ? Gpu::Elements{ view->BufferLocation, view->SizeInBytes, GetIndexSize( view->Format ) }
             : Gpu::Elements() } );
}

void CommandList::RSSetViewports( UINT, const D3D12_VIEWPORT* viewport )
{
    Add( SetViewport{ { viewport->TopLeftX, viewport->TopLeftY, viewport->Width, viewport->Height } } );
}

void CommandList::RSSetScissorRects( UINT, const D3D12_RECT* rectangle )
{
    Add( SetScissor{ { rectangle->left, rectangle->top, rectangle->right, rectangle->bottom } } );
}

void CommandList::RSSetShadingRate( D3D12_SHADING_RATE, const D3D12_SHADING_RATE_COMBINER* combiners )
{
    Add( UseShadingRateImage{ combiners && combiners[1] != D3D12_SHADING_RATE_COMBINER_PASSTHROUGH } );
}

void CommandList::RSSetShadingRateImage( ID3D12Resource* image )
{
    Add( SetShadingRateImage{ GetId( image ) } );
}

void CommandList::OMSetStencilRef( UINT value )
{
    Add( SetStencilReference{ value } );
}

void CommandList::OMSetRenderTargets( UINT count, const D3D12_CPU_DESCRIPTOR_HANDLE* views, BOOL inOneRange,
    const D3D12_CPU_DESCRIPTOR_HANDLE* depth )
{
    if ( count > Gpu::cMaxTargets )
        return m_parent.gpu.Complain( "OMSetRenderTargets: there are not so many slots" );
    Add( UnbindTargets{} );
    for ( UINT slot = 0; slot < count; ++slot )
        Add( SetTarget{
            slot, inOneRange ? ( &GetDescriptor( *views ) )[slot] : GetDescriptor( views[slot] ) } );
    if ( depth )
        Add( SetDepthTarget{ GetDescriptor( *depth ) } );
}

void CommandList::CheckSignature( const Root& root )
{
    if ( root.signature != m_pipelineSignature )
        m_parent.gpu.Complain( "The root signature that is set is not that of the pipeline" );
}

void CommandList::DrawInstanced( UINT count, UINT instances, UINT first, UINT )
{
    CheckSignature( m_graphics );
    Add( Draw{ false, count, instances, first, 0 } );
}

void CommandList::DrawIndexedInstanced( UINT count, UINT instances, UINT first, INT baseVertex, UINT )
{
    CheckSignature( m_graphics );
    Add( Draw{ true, count, instances, first, baseVertex } );
}

void CommandList::Dispatch( UINT x, UINT y, UINT z )
{
    CheckSignature( m_compute );
    Add( Gpu::Commands::Dispatch{ { x, y, z } } );
}

void CommandList::DispatchRays( const D3D12_DISPATCH_RAYS_DESC* rays )
{
    const auto getTable = []( const D3D12_GPU_VIRTUAL_ADDRESS_RANGE_AND_STRIDE& table ) {
        return Gpu::Elements{ table.StartAddress, table.SizeInBytes, table.StrideInBytes };
    };
    CheckSignature( m_compute );
    Add( Gpu::Commands::DispatchRays{
        { rays->RayGenerationShaderRecord.StartAddress, rays->RayGenerationShaderRecord.SizeInBytes },
        getTable( rays->MissShaderTable ), getTable( rays->HitGroupTable ),
        { rays->Width, rays->Height, rays->Depth } } );
}

void CommandList::BuildRaytracingAccelerationStructure(
    const D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_DESC* description, UINT,
    const D3D12_RAYTRACING_ACCELERATION_STRUCTURE_POSTBUILD_INFO_DESC* )
{
    const auto& inputs = description->Inputs;
    Build build{ inputs.Type == D3D12_RAYTRACING_ACCELERATION_STRUCTURE_TYPE_TOP_LEVEL, UINT( inputs.Flags ),
        description->DestAccelerationStructureData, description->SourceAccelerationStructureData,
        description->ScratchAccelerationStructureData };
    if ( build.topLevel )
        build.elements = { inputs.InstanceDescs, inputs.NumDescs * sizeof( D3D12_RAYTRACING_INSTANCE_DESC ),
            sizeof( D3D12_RAYTRACING_INSTANCE_DESC ) };
    else if ( inputs.NumDescs == 1 )
    {
        const D3D12_RAYTRACING_GEOMETRY_TRIANGLES_DESC& mesh = inputs.pGeometryDescs->Triangles;
        build.elements = { mesh.VertexBuffer.StartAddress, mesh.VertexCount * mesh.VertexBuffer.StrideInBytes,
            mesh.VertexBuffer.StrideInBytes };
        build.indices = { mesh.IndexBuffer, mesh.IndexCount * GetIndexSize( mesh.IndexFormat ),
            GetIndexSize( mesh.IndexFormat ) };
    }
    else
        Refuse( "A structure of several geometries" );
    Add( build );
}

} // namespace D3D12
