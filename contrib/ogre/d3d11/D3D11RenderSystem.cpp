#include <contrib/ogre/d3d11/D3D11RenderSystem.h>

#include <contrib/ogre/d3d11/D3D11DepthBuffer.h>
#include <contrib/ogre/d3d11/D3D11HLSLProgram.h>
#include <contrib/ogre/d3d11/D3D11HardwareBufferManager.h>
#include <contrib/ogre/d3d11/D3D11RenderContext.h>
#include <contrib/ogre/d3d11/D3D11RenderWindow.h>
#include <contrib/ogre/d3d11/D3D11Texture.h>
#include <contrib/ogre/render/Adapters.h>

#include <OgreLogManager.h>

namespace Ogre
{

namespace
{

constexpr const char* cName = "dx11";

const bool s_filed = RenderBackend::file(
    cName, []() -> std::unique_ptr<RenderBackend> { return std::make_unique<D3D11RenderSystem>(); } );

void log( const String& text )
{
    if ( LogManager* manager = LogManager::getSingletonPtr() )
        manager->logMessage( "D3D11 : " + text );
}

void noteBindings( D3D11PipelineState& state, const HlslProgram* program )
{
    if ( program )
        state.bindings[std::size_t( program->getStage() )] = program->getCode()->bindings;
}

} // namespace

D3D11RenderSystem::D3D11RenderSystem()
    : RenderBackend( { .name = cName, .pipelinesDependOnTarget = false, .targetsTakeBuffers = false } )
{
    m_capabilities.textureUnits = 8;
    log( getName() + " created." );
}

D3D11RenderSystem::~D3D11RenderSystem()
{
    shutdown();
    log( getName() + " destroyed." );
}

void D3D11RenderSystem::createDevice()
{
    const std::optional<AdapterChoice> choice = getAdapterChoice();
    m_device.emplace(
        choice ? D3D11Device::selectAdapter( choice->index, choice->name ).Get() : nullptr, m_capabilities );
    m_states.emplace( *m_device );
}

void D3D11RenderSystem::createManagers( Managers& managers )
{
    managers.buffers = std::make_unique<D3D11HardwareBufferManager>( *m_device );
    managers.structures = std::make_unique<AccelerationStructureManager>();
    managers.textures = std::make_unique<D3D11TextureManager>( *m_device );
    managers.programs = std::make_unique<D3D11HLSLProgramFactory>( *m_device, m_capabilities );
}

void D3D11RenderSystem::destroyDevice()
{
    m_frameEnds = {};
    m_states.reset();
    m_device.reset();
    log( "Shutting down cleanly." );
}

void D3D11RenderSystem::waitForFrameBeforeLast()
{
    std::swap( m_frameEnds[0], m_frameEnds[1] );
    m_device->mark( m_frameEnds[0] );
    m_device->wait( m_frameEnds[1] );
}

std::unique_ptr<RenderContext> D3D11RenderSystem::createRenderContext( const String& )
{
    return std::make_unique<D3D11RenderContext>( *m_device, m_capabilities.constantBufferOffsets );
}

void D3D11RenderSystem::executeContext( std::span<RenderContext* const> contexts )
{
    for ( RenderContext* context : contexts )
        context->submitContext();
}

std::unique_ptr<DrawWindow> D3D11RenderSystem::createWindow( const WindowDesc& desc )
{
    return std::make_unique<D3D11RenderWindow>(
        *m_device, desc, chooseDepthFormat( m_capabilities.vendor, true ) );
}

std::shared_ptr<DrawDepthBuffer> D3D11RenderSystem::createDepthBufferFor( const DrawTarget& target )
{
    return std::make_shared<D3D11DepthBuffer>(
        *m_device, target, chooseDepthFormat( m_capabilities.vendor, target.isStencilWanted() ) );
}

std::unique_ptr<PipelineState> D3D11RenderSystem::buildPipelineState( const GraphicsRequest& request )
{
    const HlslProgram* geometryProgram = request.geometryProgram;
    auto state = std::make_unique<D3D11PipelineState>(
        geometryProgram ? PipelineState::Type::GraphicsWithGeometry : PipelineState::Type::Graphics );
    state->vertexShader = D3D11HLSLProgram::getShader<ID3D11VertexShader>( request.vertexProgram );
    state->geometryShader = D3D11HLSLProgram::getShader<ID3D11GeometryShader>( geometryProgram );
    state->pixelShader = D3D11HLSLProgram::getShader<ID3D11PixelShader>( request.fragmentProgram );
    for ( const HlslProgram* program : { request.vertexProgram, geometryProgram, request.fragmentProgram } )
        noteBindings( *state, program );
    state->blendState = m_states->get( request.desc.getBlendState() );
    state->rasterizerState = m_states->get( request.desc.getRasterizerState() );
    state->depthStencilState = m_states->get( request.desc.getDepthStencilState() );
    state->samplers = &m_states->getSamplers( request.desc );
    if ( request.vertexProgram && request.declaration )
        state->inputLayout =
            &m_states->getInputLayout( request.inputLayoutKey, *request.vertexProgram, *request.declaration );
    state->adjacency = geometryProgram && geometryProgram->isAdjacencyInfoRequired();
    return state;
}

std::unique_ptr<PipelineState> D3D11RenderSystem::buildPipelineState(
    const PipelineStateDesc& desc, const HlslProgram& program )
{
    auto state = std::make_unique<D3D11PipelineState>( PipelineState::Type::Compute );
    state->computeShader = D3D11HLSLProgram::getShader<ID3D11ComputeShader>( &program );
    state->bindings[std::size_t( Vorl::ProgramStage::Compute )] = program.getCode()->bindings;
    state->samplers = &m_states->getSamplers( desc );
    return state;
}

} // namespace Ogre
