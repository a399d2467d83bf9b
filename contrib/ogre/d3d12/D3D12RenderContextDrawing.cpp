#include <contrib/ogre/d3d12/D3D12RenderContext.h>

#include <OgreVertexIndexData.h>

#include <contrib/ogre/d3d12/D3D12Gpu.h>
#include <contrib/ogre/d3d12/D3D12HardwareBuffers.h>
#include <contrib/ogre/d3d12/D3D12Targets.h>
#include <contrib/ogre/render/StateTables.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Ogre
{

void D3D12RenderContext::setPipelineState( const PipelineState* state )
{
    if ( state == m_bound.state )
        return;
    const D3D12PipelineState* const before =
        std::exchange( m_bound.state, static_cast<const D3D12PipelineState*>( state ) );
    if ( !state )
        return;

    const D3D12PipelineState& now = *m_bound.state;
    if ( !before || before->rootSignature.Get() != now.rootSignature.Get() )
    {
        if ( now.isGraphics() )
            getList().SetGraphicsRootSignature( now.rootSignature.Get() );
        else
            getList().SetComputeRootSignature( now.rootSignature.Get() );
        m_bound.texturesDirty = m_bound.samplersDirty = true;
        const UINT buffers =
            now.layout.get( D3D12RootLayout::Buffers, now.isGraphics() ? Stage::Vertex : Stage::Compute )
                .count;
        m_bound.missingBuffers = unsigned( ( 1ull << buffers ) - 1 );
    }
    else if ( before->samplerTable.ptr != now.samplerTable.ptr )
        m_bound.samplersDirty = true;
    if ( !before || before->vertexSizes != now.vertexSizes )
        m_bound.vertexBuffers = {};
    if ( !before || before->requiresAdjacency != now.requiresAdjacency )
        m_bound.operationType.reset();

    if ( now.pipelineObject )
        getList().SetPipelineState( now.pipelineObject.Get() );
    else
        getListAs<ID3D12GraphicsCommandList4>()->SetPipelineState1( now.stateObject.Get() );
}

bool D3D12RenderContext::checkPipeline( PipelineState::Type type ) const
{
    const bool fits =
        m_bound.state && ( type == PipelineState::Type::Graphics ? m_bound.state->isGraphics()
                                                                 : m_bound.state->getType() == type );
    if ( !fits ) [[unlikely]]
        Vorl::Assert( "No pipeline state of the right kind is set" );
    return fits;
}

void D3D12RenderContext::setStencilReference( std::uint32_t value )
{
    if ( std::exchange( m_bound.stencilReference, value ) != value )
        getList().OMSetStencilRef( value );
}

D3D12_CPU_DESCRIPTOR_HANDLE D3D12RenderContext::holdTexture( const TexturePtr& texture, Held& unit )
{
    const auto* ours = static_cast<const D3D12Texture*>( texture.get() );
    D3D12Resource* const resource = ours ? ours->getResource() : nullptr;
    if ( resource )
    {
        unit = hold( *resource );
        return ours->getShaderResourceView();
    }
    if ( texture )
        Vorl::Assert( "texture->isLoaded()" );
    unit = {};
    return m_gpu.getDescriptorHeaps().getNullTexture();
}

void D3D12RenderContext::setTexture( std::uint8_t unit, Stage, const TexturePtr& texture )
{
    if ( unit >= cTextureUnits ) [[unlikely]]
        return Vorl::Assert( Vorl::Message( "There is no texture unit ", unsigned( unit ) ) );
    if ( texture && m_bound.units[unit].resource &&
         m_bound.units[unit].resource == static_cast<const D3D12Texture&>( *texture ).getResource() )
        return;
    m_textureDescriptors[unit] = holdTexture( texture, m_bound.units[unit] );
    m_bound.texturesDirty = true;
}

void D3D12RenderContext::requireTextures()
{
    for ( const Held& unit : std::span( m_bound.units ).first( m_bound.state->textureCount ) )
        requireTexture( unit, m_bound.state->textureState );
}

void D3D12RenderContext::reserveDescriptors( UINT count )
{
    if ( !m_recording.reserveDescriptors( count ) )
        return;
    m_bound.texturesDirty = m_bound.samplersDirty = true;
    if ( m_bound.recordsPending )
        Vorl::Assert( "The tables of shader records do not fit into one descriptor heap" );
}

void D3D12RenderContext::bindTables()
{
    const D3D12PipelineState& state = *m_bound.state;
    const auto bind = [&]( D3D12RootLayout::Group group, D3D12_GPU_DESCRIPTOR_HANDLE table )
    {
        if ( const auto& parameters = state.layout.get( group, Stage::Compute ); parameters.count )
            getList().SetComputeRootDescriptorTable( parameters.first, table );
        for ( const Stage stage : { Stage::Vertex, Stage::Geometry, Stage::Fragment } )
            if ( const auto& parameters = state.layout.get( group, stage ); parameters.count )
                getList().SetGraphicsRootDescriptorTable( parameters.first, table );
    };
    if ( m_bound.texturesDirty && state.textureCount != 0 )
    {
        reserveDescriptors( state.textureCount );
        requireTextures();
        bind( D3D12RootLayout::TextureTable,
            m_recording.allocateDescriptorTable( { m_textureDescriptors.data(), state.textureCount } ) );
    }
    if ( m_bound.samplersDirty )
        bind( D3D12RootLayout::SamplerTable, state.samplerTable );
    m_bound.texturesDirty = m_bound.samplersDirty = false;
}

void D3D12RenderContext::setConstantBuffer(
    Stage stage, HardwareUniformBuffer* buffer, std::size_t size, std::size_t offset )
{
    if ( !buffer || size == 0 || !m_bound.state )
        return;
    const D3D12RootLayout::Parameters& parameters =
        m_bound.state->layout.get( D3D12RootLayout::ConstantBuffers, stage );
    if ( parameters.count == 0 )
        return;
    D3D12Resource& resource = getD3D12Resource( *buffer );
    if ( std::exchange( m_bound.constantBuffer, &resource ) != &resource )
        hold( resource );
    if ( m_bound.state->isGraphics() )
        getList().SetGraphicsRootConstantBufferView( parameters.first, resource.getAddress() + offset );
    else
        getList().SetComputeRootConstantBufferView( parameters.first, resource.getAddress() + offset );
}

void D3D12RenderContext::bindRootView( D3D12RootLayout::Group group, UINT slot, Stage stage,
    D3D12Resource& buffer, std::size_t offset, D3D12_RESOURCE_STATES state, bool mayOverlap )
{
    if ( !m_bound.state || slot >= m_bound.state->layout.get( group, stage ).count )
        return;
    m_recording.require( buffer, state, mayOverlap );
    const UINT index = m_bound.state->layout.get( group, stage ).first + slot;
    const D3D12_GPU_VIRTUAL_ADDRESS address = buffer.getAddress() + offset;
    if ( group == D3D12RootLayout::Buffers )
        m_bound.missingBuffers &= ~( 1u << slot );
    if ( group == D3D12RootLayout::BufferUavs ) // which only compute programs have
        getList().SetComputeRootUnorderedAccessView( index, address );
    else if ( m_bound.state->isGraphics() )
        getList().SetGraphicsRootShaderResourceView( index, address );
    else
        getList().SetComputeRootShaderResourceView( index, address );
}

// Direct3D 12 has no null for them: a card would read from anywhere.
void D3D12RenderContext::fillMissingBuffers()
{
    const Stage stage = m_bound.state->isGraphics() ? Stage::Vertex : Stage::Compute;
    for ( UINT slot = 0; m_bound.missingBuffers != 0; ++slot )
        if ( m_bound.missingBuffers >> slot & 1 )
            bindRootView(
                D3D12RootLayout::Buffers, slot, stage, m_gpu.getEmptyBuffer(), 0, cBufferRead, false );
}

void D3D12RenderContext::setUnorderedAccessBufferShaderResource(
    std::uint8_t slot, Stage stage, HardwareUnorderedAccessBuffer* buffer, std::size_t offset )
{
    if ( buffer )
        bindRootView(
            D3D12RootLayout::Buffers, slot, stage, getD3D12Resource( *buffer ), offset, cBufferRead, false );
}

void D3D12RenderContext::setVertexBufferShaderResource(
    std::uint8_t slot, Stage stage, HardwareVertexBuffer* buffer, std::size_t offset )
{
    if ( buffer )
        bindRootView( D3D12RootLayout::Buffers, slot, stage, getD3D12Resource( *buffer ), offset,
            cVerticesRead, false );
}

void D3D12RenderContext::setUnorderedAccessBuffer( std::uint8_t slot, Stage stage,
    HardwareUnorderedAccessBuffer* buffer, std::size_t offset, bool noBarrier )
{
    if ( buffer )
        bindRootView( D3D12RootLayout::BufferUavs, slot, stage, getD3D12Resource( *buffer ), offset,
            D3D12_RESOURCE_STATE_UNORDERED_ACCESS, noBarrier );
}

void D3D12RenderContext::setVertexBufferUnorderedAccess(
    std::uint8_t slot, Stage stage, HardwareVertexBuffer* buffer, std::size_t offset, bool noBarrier )
{
    if ( buffer )
        bindRootView( D3D12RootLayout::BufferUavs, slot, stage, getD3D12Resource( *buffer ), offset,
            D3D12_RESOURCE_STATE_UNORDERED_ACCESS, noBarrier );
}

bool D3D12RenderContext::bindVertices( const VertexData& vertexData )
{
    unsigned missing = m_bound.state->inputSlots;
    if ( missing == 0 )
        return true;
    if ( vertexData.vertexBufferBinding )
        for ( const auto& [slot, buffer] : vertexData.vertexBufferBinding->getBindings() )
        {
            if ( slot >= D3D12PipelineState::cMaxInputSlots || !( missing >> slot & 1 ) || !buffer )
                continue;
            if ( D3D12Resource& resource = getD3D12Resource( *buffer );
                 &resource != m_bound.vertexBuffers[slot].resource )
            {
                require( m_bound.vertexBuffers[slot] = hold( resource ), cVerticesRead );
                const D3D12_VERTEX_BUFFER_VIEW view{ resource.getAddress(), UINT( buffer->getSizeInBytes() ),
                    m_bound.state->vertexSizes[slot] };
                getList().IASetVertexBuffers( slot, 1, &view );
            }
            if ( ( missing &= ~( 1u << slot ) ) == 0 )
                return true;
        }
    Vorl::Assert( "A draw lacks a vertex buffer that its program reads" );
    return false;
}

void D3D12RenderContext::bindIndices( HardwareIndexBuffer& buffer )
{
    D3D12Resource& resource = getD3D12Resource( buffer );
    if ( &resource == m_bound.indexBuffer.resource )
        return;
    require( m_bound.indexBuffer = hold( resource ), cIndicesRead );
    const D3D12_INDEX_BUFFER_VIEW view{
        resource.getAddress(), UINT( buffer.getSizeInBytes() ), getIndexFormat( buffer.getType() ) };
    getList().IASetIndexBuffer( &view );
}

void D3D12RenderContext::requireAllForDraw()
{
    for ( const Held& buffer : m_bound.vertexBuffers )
        require( buffer, cVerticesRead );
    require( m_bound.indexBuffer, cIndicesRead );
    require( m_bound.shadingRateImage, D3D12_RESOURCE_STATE_SHADING_RATE_SOURCE );
    requireTextures();
    requireTargets();
    m_bound.checkedChangeCount = getStates().getChangeCount();
}

void D3D12RenderContext::render( const DrawOperation& operation )
{
    if ( !checkPipeline( PipelineState::Type::Graphics ) || !bindVertices( *operation.vertexData ) )
        return;
    const bool indexed = operation.isIndexed();
    if ( indexed )
        bindIndices( *operation.indexData->indexBuffer );
    if ( m_bound.texturesDirty || m_bound.samplersDirty )
        bindTables();
    if ( m_bound.operationType != operation.operationType )
    {
        if ( operation.operationType == RenderOperation::OT_TRIANGLE_FAN )
            Vorl::Assert( "primType != D3D_PRIMITIVE_TOPOLOGY_UNDEFINED" );
        m_bound.operationType = operation.operationType;
        getList().IASetPrimitiveTopology(
            getTopology( operation.operationType, m_bound.state->requiresAdjacency ) );
    }
    if ( m_bound.missingBuffers != 0 ) [[unlikely]]
        fillMissingBuffers();
    if ( m_bound.checkedChangeCount != getStates().getChangeCount() )
        requireAllForDraw();
    m_recording.flushBarriers();

    const auto firstVertex = UINT( operation.vertexData->vertexStart );
    if ( indexed )
        getList().DrawIndexedInstanced( UINT( operation.indexData->indexCount ), operation.numberOfInstances,
            UINT( operation.indexData->indexStart ), INT( firstVertex ), 0 );
    else
        getList().DrawInstanced(
            UINT( operation.vertexData->vertexCount ), operation.numberOfInstances, firstVertex, 0 );
    m_statistics.add( operation );
}

void D3D12RenderContext::dispatch( std::uint32_t x, std::uint32_t y, std::uint32_t z )
{
    if ( !checkPipeline( PipelineState::Type::Compute ) )
        return;
    if ( m_bound.missingBuffers != 0 ) [[unlikely]]
        fillMissingBuffers();
    m_recording.flushBarriers();
    getList().Dispatch( x, y, z );
}

D3D12_GPU_DESCRIPTOR_HANDLE D3D12RenderContext::makeUnorderedTable(
    DrawTarget& target, UINT count, bool mayOverlap )
{
    refuseWindow( target );
    Descriptors views;
    views.fill( m_gpu.getDescriptorHeaps().getNullUnorderedAccess() );
    for ( std::size_t index = 0; index < std::min<std::size_t>( count, target.getSurfaces().size() );
          ++index )
    {
        const D3D12Surface* surface = findSurface( target.getSurfaces()[index] );
        if ( surface && !surface->unorderedAccessView.ptr )
            Vorl::Assert( Vorl::Message(
                "A texture of ", target.getName(), " cannot be written by programs: it lacks TU_UAV" ) );
        else if ( surface )
        {
            m_recording.require( *surface->resource, D3D12_RESOURCE_STATE_UNORDERED_ACCESS, mayOverlap );
            views[index] = surface->unorderedAccessView;
        }
    }
    return m_recording.allocateDescriptorTable( { views.data(), count } );
}

void D3D12RenderContext::dispatchToTarget(
    DrawTarget* target, std::uint32_t x, std::uint32_t y, std::uint32_t z, bool noBarrier )
{
    if ( !checkPipeline( PipelineState::Type::Compute ) )
        return;
    const D3D12RootLayout& layout = m_bound.state->layout;
    const D3D12RootLayout::Parameters& table = layout.get( D3D12RootLayout::TextureUavTable, Stage::Compute );
    reserveDescriptors( table.count + m_bound.state->textureCount );
    requireTextures();
    bindTables();
    if ( table.count != 0 )
        getList().SetComputeRootDescriptorTable(
            table.first, makeUnorderedTable( *target, table.count, noBarrier ) );

    if ( layout.get( D3D12RootLayout::BufferUavs, Stage::Compute ).count != 0 &&
         target->getRenderTargetType() != DrawTarget::Type::Multiple )
        VORL_ABORT( target->getRenderTargetType() == DrawTarget::Type::Window
                        ? "RTT_WINDOW not supported for buffer Compute Dispatch"
                        : "RTT_TEXTURE not supported for buffer Compute Dispatch" );
    for ( std::uint8_t slot = 0; HardwareUnorderedAccessBuffer * buffer : getBuffers( *target ) )
        setUnorderedAccessBuffer( slot++, Stage::Compute, buffer, 0, noBarrier );
    dispatch( x, y, z );
}

} // namespace Ogre
