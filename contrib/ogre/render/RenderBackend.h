#pragma once

#include <map>
#include <mutex>
#include <optional>

#include <contrib/ogre/render/RenderCapabilities.h>
#include <contrib/ogre/render/RenderContext.h>
#include <vorl/base/GrowingTable.h>

namespace Ogre
{

class HlslProgram;
class HlslProgramFactory;
class RootBridge;
struct WindowDesc;

/// A render system. Nobody draws through it: it makes contexts, pipeline states and targets, and executes
/// what contexts have recorded. While it runs, the library's buffers, textures and "hlsl" programs are its own.
///
///     const auto backend = RenderBackend::create( "dx12" );
///     backend->initialise();                  // after the library's root is made
///     backend->beginFrame(); ...record...; backend->executeContext( contexts ); window->swapBuffers( 1 );
///     backend->shutdown();                    // before the root goes
///
/// One thread renders and calls it; any thread may ask for pipeline states, contexts and the targets of textures.
class RenderBackend
{
public:
    using Factory = std::unique_ptr<RenderBackend> ( * )();
    using ConfigOptions = std::map<String, String>;

    /// Each render system files itself by its name. Always true, so that a static object can hold it.
    static bool file( const char* name, Factory factory );
    /// Null when the program links none of that name.
    static std::unique_ptr<RenderBackend> create( std::string_view name );
    /// The one between initialise and shutdown, or null.
    static RenderBackend* getActive();

    /// A derived class shuts down in its own destructor.
    virtual ~RenderBackend();

    const String& getName() const { return m_capabilities.renderSystemName; }

    /// Complete after initialise.
    const RenderCapabilities& getCapabilities() const { return m_capabilities; }

    /// "adapter_name" and "adapter_index" choose the card; "window_hwnd" and "window_display" are for the window.
    void setConfigOption( const String& name, const String& value ) { m_options[name] = value; }

    const ConfigOptions& getConfigOptions() const { return m_options; }

    void initialise();
    /// Ends windows, targets, pipeline states, managers and the device. A second time it does nothing.
    void shutdown();

    RenderBufferManager& getBufferManager() const { return *m_managers.buffers; }

    AccelerationStructureManager& getAccelerationStructureManager() const { return *m_managers.structures; }

    /// Waits until the card is done with the frame before last. From then on each dynamic buffer may be locked for
    /// writing once, and windows have the size and mode that was last wished for.
    void beginFrame();

    virtual std::unique_ptr<RenderContext> createRenderContext( const String& name ) = 0;
    /// Finished contexts, in the order in which the card is to run them.
    virtual void executeContext( std::span<RenderContext* const> contexts ) = 0;

    /// On the window that the option "window_hwnd" names.
    DrawWindow* createRenderWindow(
        const String& name, std::uint32_t width, std::uint32_t height, bool fullScreen, bool borderless );

    /// A name that is taken, or not known, aborts.
    MultiDrawTarget* createMultiRenderTarget( const String& name );
    void destroyMultiRenderTarget( const String& name );

    /// Of a loaded texture that was made with TU_RENDERTARGET; anything else throws.
    TextureDrawTarget* getDrawTarget(
        Texture& texture, std::uint32_t face = 0, std::uint32_t slice = 0, std::uint32_t level = 0 );

    /// Gives the target a depth buffer of its pool, or a new one, unless it has one that fits or wants none.
    void setDepthBufferFor( DrawTarget& target );

    /// Equal arguments give the same state, without a lock or an allocation. A program that has been reloaded
    /// gives another. The declaration and the target may be null. Programs that do not go together, or not with the
    /// vertices, are reported once and give null: whoever asks leaves the draw out.
    const PipelineState* createPipelineState( const PipelineStateDesc& desc,
        const VertexDeclaration* declaration, const DrawTarget* target, DrawOperation::Type operationType );
    /// For a compute program or a ray-tracing library, with the description's samplers; null for other programs.
    const PipelineState* createPipelineState(
        const PipelineStateDesc& desc, const Vorl::ShaderProgram& program );

    /// To depths from 0 to 1.
    static void convertProjectionMatrix( const Matrix4& source, Matrix4& destination, bool forGpuProgram );
    static void convertColourValue( const ColourValue& colour, std::uint32_t* packed );

    static VertexElementType getColourVertexElementType() { return VET_COLOUR_ABGR; }

protected:
    /// They end from the last to the first.
    struct Managers
    {
        std::unique_ptr<RenderBufferManager> buffers;
        std::unique_ptr<AccelerationStructureManager> structures;
        std::unique_ptr<TextureManager> textures;
        std::unique_ptr<HlslProgramFactory> programs;
    };

    /// What a graphics state is built of.
    struct GraphicsRequest
    {
        const PipelineStateDesc& desc;
        const HlslProgram* vertexProgram;
        const HlslProgram* geometryProgram;
        const HlslProgram* fragmentProgram;
        const VertexDeclaration* declaration;
        std::uint64_t inputLayoutKey; ///< of the vertex program's inputs and the declaration
        const DrawTarget* target;
        DrawOperation::Type operationType;
    };

    /// The card that the options ask for.
    struct AdapterChoice
    {
        std::uint32_t index;
        String name;
    };

    /// What tells one render system from the other, apart from their cards.
    struct Traits
    {
        const char* name;
        bool pipelinesDependOnTarget; ///< and on the kind of primitives
        bool targetsTakeBuffers;
    };

    explicit RenderBackend( const Traits& traits );

    std::optional<AdapterChoice> getAdapterChoice() const;

    // The steps of initialise, and then those of shutdown.

    /// Also fills the capabilities.
    virtual void createDevice() = 0;
    virtual void createManagers( Managers& managers ) = 0;

    /// The wait of beginFrame.
    virtual void waitForFrameBeforeLast() = 0;

    /// Before anything is ended.
    virtual void waitUntilIdle() {}

    /// After all else.
    virtual void destroyDevice() = 0;

    virtual std::unique_ptr<DrawWindow> createWindow( const WindowDesc& desc ) = 0;
    /// Of the format that chooseDepthFormat gives; null when there cannot be one.
    virtual std::shared_ptr<DrawDepthBuffer> createDepthBufferFor( const DrawTarget& target ) = 0;

    // Called for one state at a time.
    virtual std::unique_ptr<PipelineState> buildPipelineState( const GraphicsRequest& request ) = 0;
    virtual std::unique_ptr<PipelineState> buildPipelineState(
        const PipelineStateDesc& desc, const HlslProgram& program ) = 0;

    RenderCapabilities m_capabilities;

private:
    template<class... Arguments>
    const PipelineState* findOrBuild( std::uint64_t key, const Arguments&... arguments );

    // With samplers that compare where the programs want such: materials have no word for it.
    std::unique_ptr<PipelineState> build( const GraphicsRequest& request );
    std::unique_ptr<PipelineState> build( const PipelineStateDesc& desc, const HlslProgram& program );

    const Traits m_traits;
    ConfigOptions m_options;
    std::unique_ptr<RootBridge> m_bridge; ///< there while it runs
    Managers m_managers;

    std::vector<std::unique_ptr<DrawWindow>> m_windows;
    std::map<String, MultiDrawTarget> m_multiRenderTargetMap;
    std::map<std::uint16_t, std::vector<std::weak_ptr<DrawDepthBuffer>>> m_depthBufferPool;

    std::mutex m_pipelineMutex; ///< held while a state is built
    Vorl::GrowingTable<std::unique_ptr<PipelineState>> m_pipelineStates;
};

} // namespace Ogre
