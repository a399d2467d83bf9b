#include <contrib/ogre/d3d12/D3D12RenderSystem.h>

#include <OgreLogManager.h>

#include <contrib/ogre/d3d12/D3D12AccelerationStructure.h>
#include <contrib/ogre/d3d12/D3D12HardwareBuffers.h>
#include <contrib/ogre/d3d12/D3D12HlslProgram.h>
#include <contrib/ogre/d3d12/D3D12RenderContext.h>
#include <contrib/ogre/d3d12/D3D12RenderWindow.h>
#include <contrib/ogre/render/Adapters.h>
#include <vorl/perf/ProfilerScope.h>

namespace Ogre
{
namespace
{

constexpr const char* cName = "dx12";

const bool s_filed = RenderBackend::file(
    cName, []() -> std::unique_ptr<RenderBackend> { return std::make_unique<D3D12RenderSystem>(); } );

} // namespace

D3D12RenderSystem::D3D12RenderSystem()
    : RenderBackend( { .name = cName, .pipelinesDependOnTarget = true, .targetsTakeBuffers = true } )
{
    if ( LogManager* log = LogManager::getSingletonPtr() )
        log->logMessage( "D3D12: " + getName() + " created." );
}

void D3D12RenderSystem::createDevice()
{
    const ComPtr<IDXGIFactory2> factory = createDXGIFactory();
    const std::optional<AdapterChoice> choice = getAdapterChoice();
    const ComPtr<IDXGIAdapter1> chosen =
        choice ? findAdapter( *factory.Get(), choice->index, choice->name ) : nullptr;
    m_gpu = std::make_unique<D3D12Gpu>( factory, chosen ? chosen : chooseAdapter( *factory.Get() ) );
    m_gpu->getDevice().fillCapabilities( m_capabilities );
    m_pipelineFactory.emplace( *m_gpu );
}

void D3D12RenderSystem::createManagers( Managers& managers )
{
    managers.buffers = std::make_unique<D3D12HardwareBufferManager>( *m_gpu );
    managers.structures = m_capabilities.rayTracing
                              ? std::make_unique<D3D12AccelerationStructureManager>( *m_gpu )
                              : std::make_unique<AccelerationStructureManager>();
    managers.textures = std::make_unique<D3D12TextureManager>( *m_gpu );
    managers.programs = std::make_unique<D3D12HlslProgramFactory>( m_capabilities );
}

void D3D12RenderSystem::waitUntilIdle()
{
    m_gpu->getRenderQueue().waitUntilIdle();
}

void D3D12RenderSystem::destroyDevice()
{
    m_pipelineFactory.reset();
    m_gpu.reset();
}

void D3D12RenderSystem::waitForFrameBeforeLast()
{
    m_gpu->beginFrame();
}

std::unique_ptr<RenderContext> D3D12RenderSystem::createRenderContext( const String& name )
{
    return std::make_unique<D3D12RenderContext>( *m_gpu, name );
}

void D3D12RenderSystem::executeContext( std::span<RenderContext* const> contexts )
{
    const Vorl::ProfilerScope zone( "executeContext" );
    m_submission.clear();
    for ( RenderContext* context : contexts )
        m_submission.push_back( &static_cast<D3D12RenderContext*>( context )->getRecording() );
    m_gpu->getRenderQueue().submit( { m_submission.data(), m_submission.size() } );
}

std::unique_ptr<DrawWindow> D3D12RenderSystem::createWindow( const WindowDesc& desc )
{
    return std::make_unique<D3D12RenderWindow>( *this, *m_gpu, desc );
}

std::shared_ptr<DrawDepthBuffer> D3D12RenderSystem::createDepthBufferFor( const DrawTarget& target )
{
    if ( target.getWidth() == 0 || target.getHeight() == 0 )
        return nullptr;
    return std::make_shared<D3D12DepthBuffer>( *m_gpu, target.getName() + "_depth", target.getExtent(),
        chooseDepthFormat( m_capabilities.vendor, target.isStencilWanted() ) );
}

std::unique_ptr<PipelineState> D3D12RenderSystem::buildPipelineState( const GraphicsRequest& request )
{
    return m_pipelineFactory->createGraphics( request.desc,
        { request.vertexProgram, request.geometryProgram, request.fragmentProgram }, request.declaration,
        request.target, request.operationType );
}

std::unique_ptr<PipelineState> D3D12RenderSystem::buildPipelineState(
    const PipelineStateDesc& desc, const HlslProgram& program )
{
    return program.isLibrary() ? m_pipelineFactory->createRayTracing( desc, program )
                               : m_pipelineFactory->createCompute( desc, program );
}

} // namespace Ogre
