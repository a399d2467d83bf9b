#pragma once

#include <contrib/ogre/d3d12/D3D12PipelineState.h>
#include <contrib/ogre/d3d12/D3D12Recording.h>
#include <contrib/ogre/render/RenderContext.h>

namespace Ogre
{

struct D3D12Surface;

/// Turns the calls of the contract into those of a command list. It leaves out what is bound already, and sees before
/// each draw that what is bound is still in the state that the draw needs.
///
/// Its life and the states are in D3D12RenderContext.cpp, bindings and draws in D3D12RenderContextDrawing.cpp, targets
/// in D3D12RenderContextTargets.cpp, and rays in D3D12RenderContextRays.cpp.
class D3D12RenderContext final : public RenderContext
{
public:
    D3D12RenderContext( D3D12Gpu& gpu, const String& name );
    ~D3D12RenderContext() override;

    D3D12Recording& getRecording() { return m_recording; }

    void startContext() override;

    void finishDeferredContext() override { m_recording.flushBarriers(); }

    void submitContext() override;
    void recycleContext() override;

    void waitContext() override { m_recording.wait(); }

    void beginEvent( const char* name ) override;
    void endEvent() override;

    void prepareDependentContext( RenderContext* next ) override;
    void prepareRenderTargetWrite( DrawTarget* target ) override;
    void prepareRenderTargetRead( DrawTarget* target ) override;
    void prepareUnorderedAccessBufferWrite( HardwareUnorderedAccessBuffer* buffer ) override;
    void prepareVertexBufferWrite( HardwareVertexBuffer* buffer ) override;
    void restoreRenderTarget( DrawTarget* target ) override;
    void unorderedAccessBarrier( HardwareUnorderedAccessBuffer* buffer ) override;

    void render( const DrawOperation& operation ) override;
    void dispatch( std::uint32_t x, std::uint32_t y, std::uint32_t z ) override;
    void dispatchToTarget(
        DrawTarget* target, std::uint32_t x, std::uint32_t y, std::uint32_t z, bool noBarrier ) override;
    void setPipelineState( const PipelineState* state ) override;
    void setStencilReference( std::uint32_t value ) override;
    void setTexture( std::uint8_t unit, Stage stage, const TexturePtr& texture ) override;
    void setConstantBuffer(
        Stage stage, HardwareUniformBuffer* buffer, std::size_t size, std::size_t offset ) override;
    void setUnorderedAccessBufferShaderResource(
        std::uint8_t slot, Stage stage, HardwareUnorderedAccessBuffer* buffer, std::size_t offset ) override;
    void setVertexBufferShaderResource(
        std::uint8_t slot, Stage stage, HardwareVertexBuffer* buffer, std::size_t offset ) override;
    void setUnorderedAccessBuffer( std::uint8_t slot, Stage stage, HardwareUnorderedAccessBuffer* buffer,
        std::size_t offset, bool noBarrier ) override;
    void setVertexBufferUnorderedAccess( std::uint8_t slot, Stage stage, HardwareVertexBuffer* buffer,
        std::size_t offset, bool noBarrier ) override;

    void setRenderTarget( DrawTarget* target, bool readOnlyDepth, int viewIndex ) override;
    void clearFrameBuffer(
        std::uint32_t buffers, const ColourValue& colour, float depth, std::uint16_t stencil ) override;
    void clear( std::uint32_t buffers ) override;
    void setViewport( const DrawViewport& viewport ) override;
    void setScissorRect(
        bool enabled, std::int32_t left, std::int32_t top, std::int32_t right, std::int32_t bottom ) override;
    void setShadingRateImage( const TexturePtr& texture ) override;
    void setShadingRateEnabled( bool enabled ) override;

    void dispatchRays( const RayDispatchDesc& desc ) override;
    void buildTopLevelAccelerationStructure( AccelerationStructure* structure,
        HardwareUnorderedAccessBuffer* instances, std::size_t offset, std::uint32_t count ) override;
    void buildBottomLevelAccelerationStructures( std::span<const BottomLevelGeometry> geometries ) override;
    std::size_t writeShaderIdentifier(
        void* destination, const PipelineState* state, std::uint64_t key ) override;
    std::size_t writeAccelerationStructureAddress(
        void* destination, AccelerationStructure* structure ) override;
    std::size_t writeTextureTable( void* destination, std::span<const TexturePtr> textures ) override;
    std::size_t writeSamplerTable( void* destination, const PipelineState* state ) override;
    std::size_t writeRenderTargetTable( void* destination, DrawTarget* target ) override;
    std::size_t writeVertexBufferAddress( void* destination, HardwareVertexBuffer* buffer ) override;
    std::size_t writeIndexBufferAddress( void* destination, HardwareIndexBuffer* buffer ) override;
    std::size_t writeBufferAddressWithOffset(
        void* destination, HardwareBuffer* buffer, std::size_t offset ) override;

private:
    using Use = D3D12StateTracker::Use;
    using Descriptors = std::array<D3D12_CPU_DESCRIPTOR_HANDLE, cTextureUnits>;

    // Each kind of resource has one state for all its reading, so that it seldom changes.
    static constexpr auto cBufferRead = D3D12_RESOURCE_STATE_ALL_SHADER_RESOURCE;
    static constexpr auto cVerticesRead =
        D3D12_RESOURCE_STATE_VERTEX_AND_CONSTANT_BUFFER | D3D12_RESOURCE_STATE_NON_PIXEL_SHADER_RESOURCE;
    static constexpr auto cIndicesRead =
        D3D12_RESOURCE_STATE_INDEX_BUFFER | D3D12_RESOURCE_STATE_NON_PIXEL_SHADER_RESOURCE;
    static constexpr auto cDepthRead =
        D3D12_RESOURCE_STATE_DEPTH_READ | D3D12_RESOURCE_STATE_ALL_SHADER_RESOURCE;

    struct Reset;

    /// Something that is bound, and held by the recording.
    struct Held
    {
        D3D12Resource* resource = nullptr;
        Use use = 0;

        bool operator==( const Held& ) const = default;
    };

    struct Attachment : Held
    {
        UINT subresource = 0;

        bool operator==( const Attachment& ) const = default;
    };

    struct Targets
    {
        std::array<Attachment, MultiDrawTarget::cMaxSurfaces> colours;
        std::array<D3D12_CPU_DESCRIPTOR_HANDLE, MultiDrawTarget::cMaxSurfaces> views{};
        UINT count = 0;
        UINT firstBound = 0;
        UINT boundCount = 0;
        Held depth;
        D3D12_CPU_DESCRIPTOR_HANDLE writableDepthView{};
        bool readOnlyDepth = false;

        /// Views follow from the rest.
        bool operator==( const Targets& other ) const
        {
            return std::tie( colours, firstBound, boundCount, depth, readOnlyDepth ) ==
                   std::tie(
                       other.colours, other.firstBound, other.boundCount, other.depth, other.readOnlyDepth );
        }
    };

    /// What the list has been told in this recording.
    struct Bound
    {
        const D3D12PipelineState* state = nullptr;
        std::array<Held, cTextureUnits> units;
        bool texturesDirty = true;
        bool samplersDirty = true;
        std::array<Held, D3D12PipelineState::cMaxInputSlots> vertexBuffers;
        Held indexBuffer;
        std::optional<DrawOperation::Type> operationType;
        const D3D12Resource* constantBuffer = nullptr; ///< the one that was held last
        std::optional<std::uint32_t> stencilReference;
        Targets targets;
        std::optional<DrawViewport> viewport;
        bool scissorIsViewport = false;
        Held shadingRateImage;
        unsigned missingBuffers = 0; ///< those that programs read and nobody has set, a bit for each slot
        bool recordsPending = false; ///< shader records with tables have been written since the last rays
        std::uint64_t checkedChangeCount = ~std::uint64_t(); ///< of the states, at the last draw
    };

    ID3D12GraphicsCommandList& getList() const { return m_recording.getList(); }
    template<class Interface>
    ComPtr<Interface> getListAs() const;

    D3D12StateTracker& getStates() { return m_recording.getStates(); }

    Held hold( D3D12Resource& resource ) { return { &resource, getStates().hold( resource ) }; }

    void require( const Held& held, D3D12_RESOURCE_STATES state )
    {
        if ( held.resource )
            getStates().require( held.use, state );
    }

    /// For programs to read; a depth buffer has its own state for that.
    void requireTexture( const Held& texture, D3D12_RESOURCE_STATES state )
    {
        if ( texture.resource )
            getStates().require(
                texture.use, texture.resource->getKind() == D3D12Resource::Kind::Depth ? cDepthRead : state );
    }

    void requireTarget( DrawTarget& target, D3D12_RESOURCE_STATES state );
    static const D3D12Surface* findSurface( const TextureDrawTarget* target );
    static std::span<HardwareUnorderedAccessBuffer* const> getBuffers( const DrawTarget& target );
    static void refuseWindow( const DrawTarget& target );

    bool checkPipeline( PipelineState::Type type ) const;
    /// Holds the texture, and answers its view; the null view where there is none.
    D3D12_CPU_DESCRIPTOR_HANDLE holdTexture( const TexturePtr& texture, Held& unit );
    void reserveDescriptors( UINT count );
    /// The views of the surfaces, filled up to `count` with null views. The caller has made room.
    D3D12_GPU_DESCRIPTOR_HANDLE makeUnorderedTable( DrawTarget& target, UINT count, bool mayOverlap );
    void bindTables();
    void requireTextures();
    void requireTargets();
    void requireAllForDraw();
    bool bindVertices( const VertexData& vertexData );
    void bindIndices( HardwareIndexBuffer& buffer );
    void bindRootView( D3D12RootLayout::Group group, UINT slot, Stage stage, D3D12Resource& buffer,
        std::size_t offset, D3D12_RESOURCE_STATES state, bool mayOverlap );
    void fillMissingBuffers();
    void prepareClearing( std::uint32_t buffers );
    /// Requires the state, and answers the address.
    D3D12_GPU_VIRTUAL_ADDRESS read( D3D12Resource& buffer, D3D12_RESOURCE_STATES state );
    void beginRecordTable();

    D3D12Gpu& m_gpu;
    D3D12Recording m_recording;
    const std::unique_ptr<Reset> m_reset;
    Bound m_bound;
    Descriptors m_textureDescriptors;
    Vorl::Vector<D3D12Resource*> m_targetBuffers; ///< of the multiple target that is set
};

template<class Interface>
ComPtr<Interface> D3D12RenderContext::getListAs() const
{
    ComPtr<Interface> list;
    checkHResult( getList().QueryInterface( IID_PPV_ARGS( &list ) ) );
    return list;
}

} // namespace Ogre
