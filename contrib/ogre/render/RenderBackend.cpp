#include <contrib/ogre/render/RenderBackend.h>

#include <strings.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/ogre/render/BackendTexture.h>
#include <contrib/ogre/render/HashCombine.h>
#include <contrib/ogre/render/HlslProgram.h>
#include <contrib/ogre/render/RootBridge.h>
#include <contrib/ogre/render/SwapChainWindow.h>
#include <vorl/base/Lexical.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

#include <OgreLogManager.h>

namespace Ogre
{

namespace
{

constinit std::atomic<RenderBackend*> g_active = nullptr;

std::map<std::string_view, RenderBackend::Factory>& getFactories()
{
    static std::map<std::string_view, RenderBackend::Factory> s_factories;
    return s_factories;
}

/// Null stays null; one that has no code throws.
const HlslProgram* toHlsl( const Vorl::ShaderProgram* program )
{
    const auto* hlsl = dynamic_cast<const HlslProgram*>( program );
    if ( program && !( hlsl && hlsl->getCode() ) )
        OGRE_EXCEPT(
            Exception::ERR_INVALIDPARAMS, "The program " + program->getName() + " has no compiled code" );
    return hlsl;
}

std::uint64_t getCodeHash( const HlslProgram* program )
{
    return program ? program->getCode()->hash : 0;
}

template<class Request>
String getProgramNames( const Request& request )
{
    String names;
    for ( const HlslProgram* program :
        { request.vertexProgram, request.geometryProgram, request.fragmentProgram } )
        if ( program )
            names += ( names.empty() ? "" : "', '" ) + program->getName();
    return names;
}

const String& getProgramNames( const PipelineStateDesc&, const HlslProgram& program )
{
    return program.getName();
}

bool isPlace( const HlslCode::Parameter& output )
{
    return strcasecmp( output.semantic.c_str(), "SV_Position" ) == 0;
}

/// Throws where one reads what nothing before it writes. A card may draw anything then.
template<class Request>
void checkStages( const Request& request )
{
    const HlslProgram* former = request.vertexProgram;
    for ( const HlslProgram* program : { request.geometryProgram, request.fragmentProgram } )
        if ( former && program )
        {
            for ( const HlslCode::Parameter& input : program->getCode()->inputs )
                if ( strncasecmp( input.semantic.c_str(), "SV_", 3 ) != 0 &&
                     std::ranges::none_of( former->getCode()->outputs,
                         [&]( const HlslCode::Parameter& output )
                         {
                             return output.index == input.index &&
                                    strcasecmp( output.semantic.c_str(), input.semantic.c_str() ) == 0;
                         } ) )
                    OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS,
                        former->getName() + " does not write " + input.semantic +
                            std::to_string( input.index ) + ", which " + program->getName() + " reads" );
            former = program;
        }
    const HlslProgram* last = request.geometryProgram ? request.geometryProgram : request.vertexProgram;
    if ( last && std::ranges::none_of( last->getCode()->outputs, isPlace ) )
        OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS,
            last->getName() + " does not tell where to draw: its place has to be an SV_Position" );
}

void checkStages( const PipelineStateDesc&, const HlslProgram& ) {}

std::uint64_t getHash( const VertexDeclaration* declaration )
{
    std::uint64_t hash = 0;
    if ( declaration )
        for ( const VertexElement& element : declaration->getElements() )
            hash = hashCombine( hash,
                element.getSource() | std::uint64_t( element.getIndex() ) << 16 |
                    std::uint64_t( element.getType() ) << 32 | std::uint64_t( element.getSemantic() ) << 48,
                element.getOffset() );
    return hash;
}

} // namespace

bool RenderBackend::file( const char* name, Factory factory )
{
    getFactories()[name] = factory;
    return true;
}

std::unique_ptr<RenderBackend> RenderBackend::create( std::string_view name )
{
    const auto found = getFactories().find( name );
    return found != getFactories().end() ? found->second() : nullptr;
}

RenderBackend* RenderBackend::getActive()
{
    return g_active;
}

RenderBackend::RenderBackend( const Traits& traits )
    : m_traits( traits )
{
    m_capabilities.renderSystemName = traits.name;
}

RenderBackend::~RenderBackend() = default;

std::optional<RenderBackend::AdapterChoice> RenderBackend::getAdapterChoice() const
{
    const auto name = m_options.find( "adapter_name" );
    const auto index = m_options.find( "adapter_index" );
    if ( name == m_options.end() || index == m_options.end() || name->second.empty() )
        return std::nullopt;
    std::int64_t number = 0;
    Vorl::ReadValue( index->second, number );
    if ( std::uint32_t( number ) == std::uint32_t( -1 ) )
        return std::nullopt;
    return AdapterChoice{ std::uint32_t( number ), name->second };
}

void RenderBackend::initialise()
{
    if ( g_active )
        VORL_ABORT( "ERROR: A render system is running already" );
    createDevice();
    const Vorl::OgreLock lock;
    m_bridge = std::make_unique<RootBridge>( m_capabilities );
    g_active = this;
    createManagers( m_managers );
    m_capabilities.log();
}

void RenderBackend::shutdown()
{
    if ( !m_bridge )
        return;
    waitUntilIdle();
    const Vorl::OgreLock lock;
    m_windows.clear();
    m_multiRenderTargetMap.clear();
    m_depthBufferPool.clear();
    m_pipelineStates.Clear();
    m_managers.programs.reset();
    m_managers.textures.reset();
    m_managers.structures.reset();
    m_managers.buffers.reset();
    m_bridge.reset();
    destroyDevice();
    g_active = nullptr;
}

void RenderBackend::beginFrame()
{
    const Vorl::ProfilerScope zone( "beginFrame" );
    waitForFrameBeforeLast();
    for ( const std::unique_ptr<DrawWindow>& window : m_windows )
        window->applyWishes();
}

DrawWindow* RenderBackend::createRenderWindow(
    const String& name, std::uint32_t width, std::uint32_t height, bool fullScreen, bool borderless )
{
    std::uint64_t handle = 0;
    Vorl::ReadValue( m_options["window_hwnd"], handle );
    const WindowDesc desc{ name, width, height, fullScreen, borderless,
        reinterpret_cast<Win32::HWND>( handle ), m_options["window_display"] };
    return m_windows.emplace_back( createWindow( desc ) ).get();
}

MultiDrawTarget* RenderBackend::createMultiRenderTarget( const String& name )
{
    const auto [place, isNew] = m_multiRenderTargetMap.try_emplace( name, name, m_traits.targetsTakeBuffers );
    if ( !isNew )
        VORL_ABORT( Vorl::Message( "ERROR: There is a multiple render target '", name, "' already" ) );
    return &place->second;
}

void RenderBackend::destroyMultiRenderTarget( const String& name )
{
    if ( !m_multiRenderTargetMap.erase( name ) )
        VORL_ABORT( Vorl::Message( "ERROR: There is no multiple render target '", name, "'" ) );
}

TextureDrawTarget* RenderBackend::getDrawTarget(
    Texture& texture, std::uint32_t face, std::uint32_t slice, std::uint32_t level )
{
    auto* ours = dynamic_cast<BackendTexture*>( &texture );
    const bool isCube = texture.getTextureType() == TEX_TYPE_CUBE_MAP;
    if ( !ours || ( isCube ? slice : face ) != 0 )
        OGRE_EXCEPT(
            Exception::ERR_INVALIDPARAMS, "The texture " + texture.getName() + " has no such target" );
    return ours->getDrawTarget( isCube ? face : slice, level );
}

void RenderBackend::setDepthBufferFor( DrawTarget& target )
{
    const std::uint16_t poolId = target.getDepthBufferPool();
    if ( poolId == DrawTarget::cNoDepth || target.attachDepthBuffer( target.getDepthBuffer() ) )
        return;
    auto& pool = m_depthBufferPool[poolId];
    std::erase_if( pool, []( const auto& depthBuffer ) { return depthBuffer.expired(); } );
    for ( const auto& depthBuffer : pool )
        if ( target.attachDepthBuffer( depthBuffer.lock() ) )
            return;
    if ( target.getWidth() == 0 || !target.attachDepthBuffer( createDepthBufferFor( target ) ) )
        LogManager::getSingleton().logMessage(
            "WARNING: Couldn't create a suited DepthBufferfor RT: " + target.getName() );
    else if ( poolId != DrawTarget::cUnsharedPool )
        pool.push_back( target.getDepthBuffer() );
}

template<class... Arguments>
const PipelineState* RenderBackend::findOrBuild( std::uint64_t key, const Arguments&... arguments )
{
    if ( const auto* found = m_pipelineStates.Find( key ) ) [[likely]]
        return found->get();
    String failure;
    {
        const std::lock_guard lock( m_pipelineMutex );
        const Vorl::ProfilerScope zone( "createPipelineState" );
        if ( const auto* found = m_pipelineStates.Find( key ) )
            return found->get();
        try
        {
            checkStages( arguments... );
            return m_pipelineStates.Add( key, build( arguments... ) ).get();
        }
        catch ( const Exception& error )
        {
            failure = error.getDescription();
            m_pipelineStates.Add( key, nullptr );
        }
    }
    Vorl::Assert(
        Vorl::Message( "There is no pipeline for '", getProgramNames( arguments... ), "': ", failure ) );
    return nullptr;
}

std::unique_ptr<PipelineState> RenderBackend::build( const GraphicsRequest& request )
{
    // The stages share their samplers, and only fragment programs see pictures.
    const std::uint32_t comparing =
        request.fragmentProgram ? request.fragmentProgram->getCode()->samplersThatCompare : 0;
    if ( comparing == 0 )
        return buildPipelineState( request );
    const PipelineStateDesc desc = request.desc.withComparisons( comparing );
    return buildPipelineState(
        { desc, request.vertexProgram, request.geometryProgram, request.fragmentProgram, request.declaration,
            request.inputLayoutKey, request.target, request.operationType } );
}

std::unique_ptr<PipelineState> RenderBackend::build(
    const PipelineStateDesc& desc, const HlslProgram& program )
{
    const std::uint32_t comparing = program.getCode()->samplersThatCompare;
    return buildPipelineState( comparing ? desc.withComparisons( comparing ) : desc, program );
}

const PipelineState* RenderBackend::createPipelineState( const PipelineStateDesc& desc,
    const VertexDeclaration* declaration, const DrawTarget* target, DrawOperation::Type operationType )
{
    const HlslProgram* vertexProgram = toHlsl( desc.vertexProgram );
    const GraphicsRequest request{ desc, vertexProgram, toHlsl( desc.geometryProgram ),
        toHlsl( desc.fragmentProgram ), declaration,
        hashCombine(
            0, vertexProgram ? vertexProgram->getCode()->inputSignatureHash : 0, getHash( declaration ) ),
        target, operationType };
    std::uint64_t key = hashCombine( 0, desc.getStateHash(), desc.getSamplerHash(), request.inputLayoutKey,
        getCodeHash( vertexProgram ), getCodeHash( request.geometryProgram ),
        getCodeHash( request.fragmentProgram ),
        request.geometryProgram && request.geometryProgram->isAdjacencyInfoRequired() );
    if ( m_traits.pipelinesDependOnTarget )
        key = hashCombine( key, target ? target->getFormatHash() : 0, operationType );
    return findOrBuild( key, request );
}

const PipelineState* RenderBackend::createPipelineState(
    const PipelineStateDesc& desc, const Vorl::ShaderProgram& program )
{
    if ( program.getStage() != Vorl::ProgramStage::Compute &&
         program.getStage() != Vorl::ProgramStage::RayTracing )
        return nullptr;
    const HlslProgram* hlsl = toHlsl( &program );
    return findOrBuild( hashCombine( 0, getCodeHash( hlsl ), desc.getSamplerHash() ), desc, *hlsl );
}

void RenderBackend::convertProjectionMatrix( const Matrix4& source, Matrix4& destination, bool forGpuProgram )
{
    destination = source;
    for ( std::size_t column = 0; column < 4; ++column )
        destination[2][column] = ( destination[2][column] + destination[3][column] ) / 2;
    if ( !forGpuProgram ) // from right-handed to left-handed
        for ( std::size_t row = 0; row < 4; ++row )
            destination[row][2] = -destination[row][2];
}

void RenderBackend::convertColourValue( const ColourValue& colour, std::uint32_t* packed )
{
    *packed = VertexElement::convertColourValue( colour, getColourVertexElementType() );
}

} // namespace Ogre
