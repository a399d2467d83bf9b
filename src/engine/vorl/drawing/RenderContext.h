#pragma once

#include <contrib/ogre/material/AutoParamDataSource.h>
#include <contrib/ogre/render/RenderBackend.h>
#include <vorl/drawing/GpuMemoryAllocator.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

class Texture;

/// A context of the render system with what drawing through it needs: the source of the automatic constants, its
/// tables and the textures that stand in for others. One thread at a time records on it.
///
///     context.BeginFrame( "main" );
///     ... record ...
///     context.EndFrame();
///     ExecuteContexts( backend, contexts ); // on the thread that draws
class RenderContext
{
public:
    /// A dependent one is executed after others.
    RenderContext( Ogre::RenderBackend& backend, const char* name, bool isDependent );
    ~RenderContext();

    /// What is recorded up to EndFrame stands in an event of that name.
    void BeginFrame( const char* eventName );
    void EndFrame();

    Ogre::RenderBackend& GetBackend() const { return m_backend; }

    Ogre::RenderContext& GetRenderSystemContext() const { return *m_context; }

    AutoParamDataSource& GetAutoParamDataSource() { return m_source; }

    DrawTables& GetTables() { return m_tables; }

    /// Null where it could not be loaded.
    const Ogre::TexturePtr& GetErrorTexture( bool isCube ) const;

    /// For shadow maps that are not there: all is nearer than what it shows. Null where it could not be loaded.
    const Ogre::TexturePtr& GetWhiteTexture() const;

    void SetPipelineState( const Ogre::PipelineState* state ) { m_context->setPipelineState( state ); }

    /// For cards that bind at an offset. The context takes memory for many draws at once, so that threads seldom meet.
    GpuAllocation<Ogre::HardwareUniformBuffer> AllocateConstants( std::size_t size );

private:
    Ogre::RenderBackend& m_backend;
    DrawTables m_tables;
    AutoParamDataSource m_source{ &m_tables };
    SharedPtr<Texture> m_errorCube;
    SharedPtr<Texture> m_error;
    SharedPtr<Texture> m_white;
    GpuAllocation<Ogre::HardwareUniformBuffer> m_spare;
    std::size_t m_spareSize = 0;
    std::unique_ptr<Ogre::RenderContext> m_context; ///< the last, so that it ends first
};

/// Tells each finished context of the next, and executes all in one call.
void ExecuteContexts( Ogre::RenderBackend& backend, std::span<Ogre::RenderContext* const> contexts );

} // namespace Vorl
