#pragma once

#include <contrib/ogre/material/ProgramStage.h>
#include <contrib/ogre/render/AccelerationStructure.h>
#include <contrib/ogre/render/DrawOperation.h>
#include <contrib/ogre/render/DrawTarget.h>
#include <contrib/ogre/render/PipelineStateDesc.h>

namespace Ogre
{

/// Of one recording.
struct RenderContextStatistics
{
    void add( const DrawOperation& operation );

    std::uint64_t batches = 0;
    std::uint64_t instances = 0;
    std::uint64_t vertices = 0;
    std::uint64_t primitives = 0;
};

/// Records work for the card. One thread at a time records into a context, and any number of contexts at once:
///
///     context->startContext();
///     context->setRenderTarget( target );
///     context->setViewport( target->getWholeViewport() );
///     context->setPipelineState( state );       // before what it binds
///     context->setTexture( 0, ProgramStage::Fragment, texture );
///     context->render( operation );
///     context->finishDeferredContext();
///     backend.executeContext( contexts );       // on the rendering thread
///
/// A recording begins with nothing bound, and holds what it uses. Contexts end before the render system shuts down.
/// What a render system cannot do throws std::logic_error; RenderCapabilities tells beforehand.
class RenderContext
{
public:
    using Stage = Vorl::ProgramStage;

    static constexpr std::size_t cTextureUnits = 16;
    static constexpr int cAllViews = -1;

    virtual ~RenderContext() = default;

    const RenderContextStatistics& getStatistics() const { return m_statistics; }

    // The life of a recording.

    /// Begins one, with statistics from 0; it waits for what memory the card still reads.
    virtual void startContext() = 0;
    virtual void finishDeferredContext() = 0;
    /// Executes this one alone.
    virtual void submitContext() = 0;

    /// Lets a worker make the memory of the submitted recording ready for the next one. Nobody has to.
    virtual void recycleContext() {}

    /// For those who want results: returns when what was submitted can be read back.
    virtual void waitContext() {}

    // Drawing and computing.

    virtual void render( const DrawOperation& operation ) = 0;
    virtual void dispatch( std::uint32_t x, std::uint32_t y, std::uint32_t z ) = 0;
    /// With the textures that are set, into the target's own, which are made with TU_UAV.
    virtual void dispatchToTarget(
        DrawTarget* target, std::uint32_t x, std::uint32_t y, std::uint32_t z, bool noBarrier = false ) = 0;

    /// `buffers` are bits of FrameBufferType. The target is the one that is set.
    virtual void clearFrameBuffer( std::uint32_t buffers, const ColourValue& colour = ColourValue::Black,
        float depth = 1, std::uint16_t stencil = 0 ) = 0;
    /// For what will be overwritten anyway: the contents are undefined afterwards.
    virtual void clear( std::uint32_t buffers ) = 0;

    // Bindings.

    virtual void setPipelineState( const PipelineState* state ) = 0;
    virtual void setStencilReference( std::uint32_t value ) = 0;
    /// With the index of one of a multiple target's surfaces, only that is bound.
    virtual void setRenderTarget(
        DrawTarget* target, bool readOnlyDepth = false, int viewIndex = cAllViews ) = 0;
    /// Also sets the scissor rectangle to it.
    virtual void setViewport( const DrawViewport& viewport ) = 0;
    /// Disabled, it is the viewport again.
    virtual void setScissorRect(
        bool enabled, std::int32_t left, std::int32_t top, std::int32_t right, std::int32_t bottom ) = 0;

    /// For the fragment or the compute program. A unit keeps its texture to the end of the recording.
    virtual void setTexture( std::uint8_t unit, Stage stage, const TexturePtr& texture ) = 0;
    /// Binds a range at b0; its offset is a multiple of 256.
    virtual void setConstantBuffer(
        Stage stage, HardwareUniformBuffer* buffer, std::size_t size, std::size_t offset ) = 0;

    // For reading, and for writing, at one of the program's buffers.
    virtual void setUnorderedAccessBufferShaderResource(
        std::uint8_t slot, Stage stage, HardwareUnorderedAccessBuffer* buffer, std::size_t offset ) = 0;
    virtual void setVertexBufferShaderResource(
        std::uint8_t slot, Stage stage, HardwareVertexBuffer* buffer, std::size_t offset );
    virtual void setUnorderedAccessBuffer( std::uint8_t slot, Stage stage,
        HardwareUnorderedAccessBuffer* buffer, std::size_t offset, bool noBarrier = false ) = 0;
    virtual void setVertexBufferUnorderedAccess( std::uint8_t slot, Stage stage, HardwareVertexBuffer* buffer,
        std::size_t offset, bool noBarrier = false );

    virtual void setShadingRateImage( const TexturePtr& texture );
    virtual void setShadingRateEnabled( bool enabled );

    /// Names the work up to endEvent for debuggers.
    virtual void beginEvent( const char* name ) = 0;
    virtual void endEvent() = 0;

    // The states of resources, where the render system has to keep them.

    /// Says that other contexts are executed before this one.
    virtual void setLocalStateTracking( bool ) {}

    /// Before they are executed together, each finished context is told of the next.
    virtual void prepareDependentContext( RenderContext* /*next*/ ) {}

    // For compute programs to write or read.
    virtual void prepareRenderTargetWrite( DrawTarget* ) {}

    virtual void prepareRenderTargetRead( DrawTarget* ) {}

    virtual void prepareUnorderedAccessBufferWrite( HardwareUnorderedAccessBuffer* ) {}

    virtual void prepareVertexBufferWrite( HardwareVertexBuffer* ) {}

    /// Whoever draws into a window ends with it, or the window cannot be shown.
    virtual void restoreRenderTarget( DrawTarget* ) {}

    /// What was written before it is there for what follows.
    virtual void unorderedAccessBarrier( HardwareUnorderedAccessBuffer* ) {}

    // Rays.

    virtual void dispatchRays( const RayDispatchDesc& desc );
    virtual void buildTopLevelAccelerationStructure( AccelerationStructure* structure,
        HardwareUnorderedAccessBuffer* instances, std::size_t offset, std::uint32_t count );
    virtual void buildBottomLevelAccelerationStructures( std::span<const BottomLevelGeometry> geometries );
    /// Positions are three or four floats.
    void buildBottomLevelAccelerationStructure(
        AccelerationStructure* structure, const VertexData& vertexData, const IndexData* indexData );

    // Each writes one part of a shader record and answers its size: 0 where there are no rays.

    /// The key is the StringHash of "raygeneration", "miss" or a hit group.
    virtual std::size_t writeShaderIdentifier( void*, const PipelineState*, std::uint64_t /*key*/ )
    {
        return 0;
    }

    virtual std::size_t writeAccelerationStructureAddress( void*, AccelerationStructure* ) { return 0; }

    virtual std::size_t writeTextureTable( void*, std::span<const TexturePtr> ) { return 0; }

    virtual std::size_t writeSamplerTable( void*, const PipelineState* ) { return 0; }

    virtual std::size_t writeRenderTargetTable( void*, DrawTarget* ) { return 0; }

    virtual std::size_t writeVertexBufferAddress( void*, HardwareVertexBuffer* ) { return 0; }

    virtual std::size_t writeIndexBufferAddress( void*, HardwareIndexBuffer* ) { return 0; }

    virtual std::size_t writeBufferAddressWithOffset( void*, HardwareBuffer*, std::size_t /*offset*/ )
    {
        return 0;
    }

    std::size_t writeTextureDescriptor( void* destination, const TexturePtr& texture )
    {
        return writeTextureTable( destination, { &texture, 1 } );
    }

    std::size_t writeUnorderedAccessBufferAddress( void* destination, HardwareUnorderedAccessBuffer* buffer )
    {
        return writeBufferAddressWithOffset( destination, buffer, 0 );
    }

protected:
    RenderContextStatistics m_statistics;
};

/// For what a render system cannot do.
[[noreturn]] void throwNotImplemented();

} // namespace Ogre
