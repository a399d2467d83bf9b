#include <contrib/ogre/d3d11/D3D11RenderContext.h>

#include <platform/com/WideText.h>

#include <contrib/ogre/d3d11/D3D11DepthBuffer.h>
#include <contrib/ogre/d3d11/D3D11HardwareBufferManager.h>
#include <contrib/ogre/d3d11/D3D11RenderWindow.h>
#include <contrib/ogre/d3d11/D3D11Texture.h>
#include <contrib/ogre/render/StateTables.h>
#include <vorl/memory/RoundUp.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Ogre
{

namespace
{

constexpr UINT cConstantSize = 16;
constexpr UINT cRangeGranule = 256;
constexpr UINT cMaxViews = MultiDrawTarget::cMaxSurfaces;

/// The functions of each stage but that of rays.
struct StageFunctions
{
    decltype( &ID3D11DeviceContext::VSSetShaderResources ) setResources;
    decltype( &ID3D11DeviceContext::VSSetSamplers ) setSamplers;
    decltype( &ID3D11DeviceContext::VSSetConstantBuffers ) setConstants;
    decltype( &ID3D11DeviceContext1::VSSetConstantBuffers1 ) setConstantRanges;
};

constexpr StageFunctions cStages[] = {
    { &ID3D11DeviceContext::VSSetShaderResources, &ID3D11DeviceContext::VSSetSamplers,
        &ID3D11DeviceContext::VSSetConstantBuffers, &ID3D11DeviceContext1::VSSetConstantBuffers1 },
    { &ID3D11DeviceContext::PSSetShaderResources, &ID3D11DeviceContext::PSSetSamplers,
        &ID3D11DeviceContext::PSSetConstantBuffers, &ID3D11DeviceContext1::PSSetConstantBuffers1 },
    { &ID3D11DeviceContext::GSSetShaderResources, &ID3D11DeviceContext::GSSetSamplers,
        &ID3D11DeviceContext::GSSetConstantBuffers, &ID3D11DeviceContext1::GSSetConstantBuffers1 },
    { &ID3D11DeviceContext::CSSetShaderResources, &ID3D11DeviceContext::CSSetSamplers,
        &ID3D11DeviceContext::CSSetConstantBuffers, &ID3D11DeviceContext1::CSSetConstantBuffers1 },
};

const StageFunctions& getFunctions( Vorl::ProgramStage stage )
{
    return cStages[std::size_t( stage )];
}

constexpr Vorl::ProgramStage cDrawingStages[] = {
    Vorl::ProgramStage::Vertex, Vorl::ProgramStage::Geometry, Vorl::ProgramStage::Fragment };

constexpr ID3D11ShaderResourceView* cNoResources[RenderContext::cTextureUnits] = {};
constexpr ID3D11UnorderedAccessView* cNoWrittenViews[cMaxViews] = {};
constexpr ID3D11Buffer* cNoBuffer = nullptr;

/// By attachment; gaps are null. Answers their number.
UINT listViews( const DrawTarget& target, std::array<const D3D11TargetViews*, cMaxViews>& views )
{
    if ( target.getRenderTargetType() == DrawTarget::Type::Window )
        views[0] = &static_cast<const D3D11RenderWindow&>( target ).getViews();
    std::ranges::transform( target.getSurfaces(), views.begin(),
        []( const TextureDrawTarget* surface )
        { return surface ? &static_cast<const D3D11RenderTexture*>( surface )->views : nullptr; } );
    return UINT( target.getColourFormats().size() );
}

template<class Interface, std::size_t cCount>
std::array<Interface*, cCount> getPointers( const std::array<ComPtr<Interface>, cCount>& held )
{
    std::array<Interface*, cCount> pointers;
    std::ranges::transform( held, pointers.begin(), &ComPtr<Interface>::Get );
    return pointers;
}

template<class Device, class Context>
HRESULT createDeferred(
    ID3D11Device& device, HRESULT ( Device::*create )( UINT, Context** ), ComPtr<ID3D11DeviceContext>& made )
{
    ComPtr<Device> version;
    ComPtr<Context> context;
    HRESULT result = device.QueryInterface( IID_PPV_ARGS( &version ) );
    if ( SUCCEEDED( result ) )
        result = ( version.Get()->*create )( 0, &context );
    made = context;
    return result;
}

} // namespace

D3D11RenderContext::D3D11RenderContext( D3D11Device& device, bool constantBufferOffsets )
    : m_device( device )
{
    ID3D11Device& maker = *device.getDevice();
    HRESULT result = createDeferred( maker, &ID3D11Device2::CreateDeferredContext2, m_context );
    if ( SUCCEEDED( result ) )
        m_context.As( &m_eventContext );
    if ( result == E_NOINTERFACE )
        result = createDeferred( maker, &ID3D11Device1::CreateDeferredContext1, m_context );
    if ( result == E_NOINTERFACE )
        result = createDeferred( maker, &ID3D11Device::CreateDeferredContext, m_context );
    device.check( result, "D3D11DeferredContext creaton error. " );
    if ( constantBufferOffsets )
        m_context.As( &m_rangeContext );

    D3D11_FEATURE_DATA_THREADING threading;
    m_nativeCommandLists =
        FAILED( maker.CheckFeatureSupport( D3D11_FEATURE_THREADING, &threading, sizeof( threading ) ) ) ||
        threading.DriverCommandLists;
    if ( !m_nativeCommandLists && Vorl::IsLoggingEnabled() )
        Vorl::LogWithLocation( "D3D11RenderContext : Command list emulation active" );
}

void D3D11RenderContext::startContext()
{
    if ( m_recording ) // one that was given up
        finishDeferredContext();
    m_commandList.Reset();
    m_statistics = {};
    m_recording = true;
}

void D3D11RenderContext::finishDeferredContext()
{
    m_recording = false;
    m_bound = {};
    const HRESULT result = m_context->FinishCommandList( false, &m_commandList );
    if ( FAILED( result ) )
        m_device.check( result, "D3D11DeferredContext FinishCommandList error. " );
}

void D3D11RenderContext::submitContext()
{
    if ( const ComPtr<ID3D11CommandList> list = std::move( m_commandList ) )
        m_device.lockContext()->ExecuteCommandList( list.Get(), false );
}

void D3D11RenderContext::waitContext()
{
    m_device.mark( m_query );
    m_device.wait( m_query );
}

const D3D11PipelineState& D3D11RenderContext::getPipeline( bool graphics ) const
{
    if ( !m_bound.pipeline || m_bound.pipeline->isGraphics() != graphics ) [[unlikely]]
        OGRE_EXCEPT( Exception::ERR_INVALID_STATE, "No pipeline state of that kind is set" );
    return *m_bound.pipeline;
}

BindingCounts D3D11RenderContext::getBindings( Stage stage ) const
{
    return m_bound.pipeline ? m_bound.pipeline->getBindings( stage ) : BindingCounts();
}

void D3D11RenderContext::render( const DrawOperation& operation )
{
    const D3D11PipelineState& pipeline = getPipeline( true );
    if ( !m_bound.outputIsBound )
        bindOutput();
    if ( !std::exchange( m_bound.texturesAreBound, true ) )
        for ( const Stage stage : cDrawingStages )
            bindTextures( stage );
    const VertexData& vertices = *operation.vertexData;
    bindVertices( vertices );
    if ( const auto topology = getTopology( operation.operationType, pipeline.adjacency );
         topology != m_bound.topology )
        m_context->IASetPrimitiveTopology( m_bound.topology = topology );

    const UINT count = operation.getElementCount();
    const UINT instances = operation.numberOfInstances;
    if ( operation.isIndexed() )
    {
        const IndexData& indices = *operation.indexData;
        if ( ID3D11Buffer* buffer = getStorage( *indices.indexBuffer ).getD3D11Buffer();
             buffer != m_bound.indexBuffer )
            m_context->IASetIndexBuffer(
                m_bound.indexBuffer = buffer, getIndexFormat( indices.indexBuffer->getType() ), 0 );
        if ( instances == 1 )
            m_context->DrawIndexed( count, UINT( indices.indexStart ), INT( vertices.vertexStart ) );
        else
            m_context->DrawIndexedInstanced(
                count, instances, UINT( indices.indexStart ), INT( vertices.vertexStart ), 0 );
    }
    else if ( instances == 1 )
        m_context->Draw( count, UINT( vertices.vertexStart ) );
    else
        m_context->DrawInstanced( count, instances, UINT( vertices.vertexStart ), 0 );
    m_statistics.add( operation );
}

void D3D11RenderContext::bindVertices( const VertexData& vertexData )
{
    const VertexDeclaration* declaration = vertexData.vertexDeclaration;
    const InputLayoutEntry* layout = declaration ? m_bound.pipeline->inputLayout : nullptr;
    bool isBound = layout == m_bound.inputLayout && declaration == m_bound.declaration;
    if ( layout != m_bound.inputLayout )
        m_context->IASetInputLayout( layout ? layout->layout.Get() : nullptr );
    m_bound.inputLayout = layout;
    if ( !layout || layout->slots.empty() )
        return;

    m_bound.declaration = nullptr; // a slot that is not bound throws
    for ( const std::uint16_t slot : layout->slots )
    {
        ID3D11Buffer* buffer =
            getStorage( *vertexData.vertexBufferBinding->getBuffer( slot ) ).getD3D11Buffer();
        isBound &= std::exchange( m_bound.vertexBuffers[slot], buffer ) == buffer;
    }
    m_bound.declaration = declaration;
    if ( isBound )
        return;
    std::array<ID3D11Buffer*, InputLayoutEntry::cMaxSlots> buffers{};
    std::array<UINT, InputLayoutEntry::cMaxSlots> strides{};
    const std::array<UINT, InputLayoutEntry::cMaxSlots> offsets{};
    for ( const std::uint16_t slot : layout->slots )
    {
        buffers[slot] = m_bound.vertexBuffers[slot];
        strides[slot] = UINT( declaration->getVertexSize( slot ) );
    }
    m_context->IASetVertexBuffers(
        0, layout->slots.back() + 1u, buffers.data(), strides.data(), offsets.data() );
}

UINT D3D11RenderContext::countTextureRegisters( Stage stage ) const
{
    // They must not take those of the program's buffers. Where most programs read textures, all that are set are bound,
    // and so the next program finds them.
    const BindingCounts program = getBindings( stage );
    const bool takesAll = program.buffers == 0 && ( stage == Stage::Fragment || stage == Stage::Compute );
    return std::min<UINT>( std::max( program.textures, takesAll ? m_bound.textureCount : 0 ), cTextureUnits );
}

void D3D11RenderContext::bindTextures( Stage stage )
{
    if ( const UINT count = countTextureRegisters( stage ) )
        ( m_context.Get()->*getFunctions( stage ).setResources )(
            0, count, getPointers( m_bound.textures ).data() );
}

void D3D11RenderContext::unbindTextures( Stage stage, UINT count )
{
    if ( count != 0 )
        ( m_context.Get()->*getFunctions( stage ).setResources )( 0, count, cNoResources );
}

void D3D11RenderContext::bindSamplers( Stage stage, const D3D11PipelineState& state )
{
    if ( state.getBindings( stage ).samplers != 0 &&
         std::exchange( m_bound.samplers[std::size_t( stage )], state.samplers ) != state.samplers )
        ( m_context.Get()->*getFunctions( stage ).setSamplers )(
            0, UINT( state.samplers->size() ), state.samplers->data() );
}

void D3D11RenderContext::dispatch( std::uint32_t x, std::uint32_t y, std::uint32_t z )
{
    getPipeline( false );
    m_context->Dispatch( x, y, z );
}

void D3D11RenderContext::dispatchToTarget(
    DrawTarget* target, std::uint32_t x, std::uint32_t y, std::uint32_t z, bool )
{
    const BindingCounts& program = getPipeline( false ).getBindings( Stage::Compute );
    std::array<const D3D11TargetViews*, cMaxViews> views{};
    listViews( *target, views );
    std::array<ID3D11UnorderedAccessView*, cMaxViews> written;
    std::ranges::transform( views, written.begin(),
        []( const D3D11TargetViews* view ) { return view ? view->unorderedAccess.Get() : nullptr; } );
    for ( std::size_t index = 0; index < std::min<std::size_t>( program.textureUavs, cMaxViews ); ++index )
        if ( views[index] && !written[index] )
            Vorl::Assert( Vorl::Message( "A texture of ", target->getName(),
                " cannot be written by programs: its format forbids it" ) );
    // First, as what is still bound for writing cannot be bound for reading.
    m_context->CSSetUnorderedAccessViews( 0,
        program.bufferUavs > 0 ? std::min( program.textureUavs, cMaxViews ) : cMaxViews, written.data(),
        nullptr );
    bindTextures( Stage::Compute );
    m_bound.texturesAreBound = false;
    m_context->Dispatch( x, y, z );
}

void D3D11RenderContext::clearFrameBuffer(
    std::uint32_t buffers, const ColourValue& colour, float depth, std::uint16_t stencil )
{
    for ( const ComPtr<ID3D11RenderTargetView>& view : m_bound.output.colours )
        if ( view && buffers & FBT_COLOUR )
            m_context->ClearRenderTargetView( view.Get(), colour.ptr() );
    const UINT flags =
        ( buffers & FBT_DEPTH ? D3D11_CLEAR_DEPTH : 0 ) | ( buffers & FBT_STENCIL ? D3D11_CLEAR_STENCIL : 0 );
    if ( flags && m_bound.output.writableDepth )
        m_context->ClearDepthStencilView(
            m_bound.output.writableDepth.Get(), flags, depth, UINT8( stencil ) );
}

void D3D11RenderContext::clear( std::uint32_t buffers )
{
    clearFrameBuffer( buffers, ColourValue::Black, 1, 0 );
}

void D3D11RenderContext::setPipelineState( const PipelineState* wanted )
{
    const auto* state = static_cast<const D3D11PipelineState*>( wanted );
    if ( state && state->isGraphics() )
        setGraphicsState( *state );
    else if ( state )
        setComputeState( *state );
    m_bound.pipeline = state;
}

void D3D11RenderContext::setGraphicsState( const D3D11PipelineState& state )
{
    static const D3D11PipelineState s_none( PipelineState::Type::Graphics );
    unbindCompute();
    const D3D11PipelineState& former = m_bound.graphics ? *m_bound.graphics : s_none;
    m_bound.graphics = &state;
    if ( state.vertexShader.Get() != former.vertexShader.Get() )
        m_context->VSSetShader( state.vertexShader.Get(), nullptr, 0 );
    if ( state.pixelShader.Get() != former.pixelShader.Get() )
        m_context->PSSetShader( state.pixelShader.Get(), nullptr, 0 );
    if ( state.geometryShader.Get() != former.geometryShader.Get() )
        m_context->GSSetShader( state.geometryShader.Get(), nullptr, 0 );
    if ( state.blendState != former.blendState )
        m_context->OMSetBlendState( state.blendState, nullptr, UINT_MAX );
    if ( state.rasterizerState != former.rasterizerState )
        m_context->RSSetState( state.rasterizerState );
    if ( state.depthStencilState != former.depthStencilState )
        m_context->OMSetDepthStencilState( state.depthStencilState, m_bound.stencilReference );
    for ( const Stage stage : cDrawingStages )
        bindSamplers( stage, state );
    if ( &former == &state )
        return;
    if ( former.getBindings( Stage::Fragment ).buffers > 0 )
        m_bound.texturesAreBound = false;
    for ( const Stage stage : { Stage::Vertex, Stage::Geometry } )
    {
        unbindTextures( stage, former.getBindings( stage ).textures );
        m_bound.texturesAreBound &= state.getBindings( stage ).textures == 0;
    }
}

void D3D11RenderContext::setComputeState( const D3D11PipelineState& state )
{
    // What is bound for drawing into can be neither read nor written.
    if ( std::exchange( m_bound.outputIsBound, false ) )
        m_context->OMSetRenderTargets( 0, nullptr, nullptr );
    if ( state.computeShader.Get() != m_bound.computeShader )
        m_context->CSSetShader( m_bound.computeShader = state.computeShader.Get(), nullptr, 0 );
    bindSamplers( Stage::Compute, state );
}

void D3D11RenderContext::unbindCompute()
{
    if ( !m_bound.computeShader )
        return;
    m_context->CSSetUnorderedAccessViews( 0, cMaxViews, cNoWrittenViews, nullptr );
    m_context->CSSetShaderResources( 0, cTextureUnits, cNoResources );
    m_context->CSSetShader( m_bound.computeShader = nullptr, nullptr, 0 );
}

void D3D11RenderContext::setStencilReference( std::uint32_t value )
{
    if ( std::exchange( m_bound.stencilReference, value ) != value && m_bound.graphics )
        m_context->OMSetDepthStencilState( m_bound.graphics->depthStencilState, value );
}

void D3D11RenderContext::setRenderTarget( DrawTarget* target, bool readOnlyDepth, int viewIndex )
{
    const auto* depth = static_cast<const D3D11DepthBuffer*>( target->getDepthBuffer().get() );
    if ( !depth && target->getDepthBufferPool() != DrawTarget::cNoDepth )
        OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, "D3D11DeferredContext depth buffer required." );
    std::array<const D3D11TargetViews*, cMaxViews> all{};
    std::span views( all.data(), listViews( *target, all ) );
    if ( viewIndex >= 0 && viewIndex < std::ssize( views ) )
        views = views.subspan( std::size_t( viewIndex ), 1 );

    Output output;
    for ( const D3D11TargetViews* view : views )
        output.colours[output.count++] = view ? view->renderTarget : nullptr;
    if ( depth )
    {
        output.depth = depth->getDepthStencilView( readOnlyDepth );
        output.writableDepth = depth->getDepthStencilView( false );
    }
    m_bound.outputIsBound &= getPointers( output.colours ) == getPointers( m_bound.output.colours ) &&
                             output.depth.Get() == m_bound.output.depth.Get();
    m_bound.output = std::move( output );
}

void D3D11RenderContext::bindOutput()
{
    // The new target may be among the textures, and the former one could not be.
    for ( const Stage stage : cDrawingStages )
        unbindTextures( stage, countTextureRegisters( stage ) );
    const Output& output = m_bound.output;
    m_context->OMSetRenderTargets( output.count, getPointers( output.colours ).data(), output.depth.Get() );
    m_bound.outputIsBound = true;
    m_bound.texturesAreBound = false;
}

void D3D11RenderContext::setViewport( const DrawViewport& viewport )
{
    m_bound.viewport = viewport;
    const D3D11_VIEWPORT area{ float( viewport.left ), float( viewport.top ), float( viewport.width ),
        float( viewport.height ), 0, 1 };
    m_context->RSSetViewports( 1, &area );
    setScissorRect( false, 0, 0, 0, 0 );
}

void D3D11RenderContext::setScissorRect(
    bool enabled, std::int32_t left, std::int32_t top, std::int32_t right, std::int32_t bottom )
{
    const auto [x, y, width, height] = m_bound.viewport;
    const D3D11_RECT rectangle =
        enabled ? D3D11_RECT{ left, top, right, bottom } : D3D11_RECT{ x, y, x + width, y + height };
    m_context->RSSetScissorRects( 1, &rectangle );
}

void D3D11RenderContext::setTexture( std::uint8_t unit, Stage, const TexturePtr& texture )
{
    if ( unit >= cTextureUnits ) [[unlikely]]
        return Vorl::Assert( Vorl::Message( "ERROR: There is no texture unit ", unit ) );
    ID3D11ShaderResourceView* view =
        texture ? static_cast<const D3D11Texture&>( *texture ).getShaderResourceView() : nullptr;
    if ( view == m_bound.textures[unit].Get() )
        return;
    m_bound.textures[unit] = view;
    m_bound.textureCount = std::max( m_bound.textureCount, unit + 1u );
    m_bound.texturesAreBound = false;
}

void D3D11RenderContext::setConstantBuffer(
    Stage stage, HardwareUniformBuffer* constants, std::size_t size, std::size_t offset )
{
    if ( !constants || size == 0 || stage == Stage::RayTracing )
        return;
    const StageFunctions& functions = getFunctions( stage );
    ID3D11Buffer* const buffer = getStorage( *constants ).getD3D11Buffer();
    if ( !m_rangeContext )
    {
        VORL_ASSERT( offset == 0 );
        return ( m_context.Get()->*functions.setConstants )( 0, 1, &buffer );
    }
    // An emulated list would take another range of the same buffer for no change.
    if ( !m_nativeCommandLists )
        ( m_context.Get()->*functions.setConstants )( 0, 1, &cNoBuffer );
    const auto first = UINT( offset / cConstantSize );
    const UINT count = std::min( UINT( Vorl::RoundUp( size, cRangeGranule ) / cConstantSize ),
        D3D11_REQ_CONSTANT_BUFFER_ELEMENT_COUNT );
    ( m_rangeContext.Get()->*functions.setConstantRanges )( 0, 1, &buffer, &first, &count );
}

void D3D11RenderContext::setUnorderedAccessBufferShaderResource(
    std::uint8_t slot, Stage stage, HardwareUnorderedAccessBuffer* buffer, std::size_t offset )
{
    if ( offset != 0 )
        VORL_ABORT( "offset == 0" );
    ID3D11ShaderResourceView* const view = buffer ? getStorage( *buffer ).getShaderResourceView() : nullptr;
    const BindingCounts program = getBindings( stage );
    if ( slot >= program.buffers )
        return;
    const StageFunctions& functions = getFunctions( stage );
    ( m_context.Get()->*functions.setResources )( program.textures + slot, 1, &view );
}

void D3D11RenderContext::setUnorderedAccessBuffer(
    std::uint8_t slot, Stage, HardwareUnorderedAccessBuffer* buffer, std::size_t offset, bool )
{
    if ( offset != 0 )
        VORL_ABORT( "offset == 0" );
    ID3D11UnorderedAccessView* const view = buffer ? getStorage( *buffer ).getUnorderedAccessView() : nullptr;
    if ( const BindingCounts program = getBindings( Stage::Compute ); slot < program.bufferUavs )
        m_context->CSSetUnorderedAccessViews( program.textureUavs + slot, 1, &view, nullptr );
}

void D3D11RenderContext::beginEvent( const char* name )
{
    if ( m_eventContext )
        m_eventContext->BeginEventInt( Com::ToWide( name ).c_str(), 0 );
}

void D3D11RenderContext::endEvent()
{
    if ( m_eventContext )
        m_eventContext->EndEvent();
}

} // namespace Ogre
