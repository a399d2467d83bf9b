#include <vorl/drawing/RenderContext.h>

#include <vorl/material/Texture.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/resource/ResourceManager.h>

namespace Vorl
{

static constexpr std::size_t cConstantsAtOnce = 64 * 1024;

RenderContext::RenderContext( Ogre::RenderBackend& backend, const char* name, bool isDependent )
    : m_backend( backend )
    , m_errorCube( ResourceManager::Instance()->Load<Texture>( Texture::cErrorCubeName ) )
    , m_error( ResourceManager::Instance()->Load<Texture>( Texture::cErrorName ) )
    , m_white( ResourceManager::Instance()->Load<Texture>( Texture::cWhiteName ) )
    , m_context( backend.createRenderContext( name ) )
{
    m_context->setLocalStateTracking( isDependent );
}

RenderContext::~RenderContext() = default;

void RenderContext::BeginFrame( const char* eventName )
{
    m_spareSize = 0;
    m_context->startContext();
    m_context->beginEvent( eventName );
}

void RenderContext::EndFrame()
{
    const ProfilerScope zone( "ExecuteContext" );
    m_context->endEvent();
    m_context->finishDeferredContext();
}

static const Ogre::TexturePtr& GetOgreTexture( const SharedPtr<Texture>& texture )
{
    static const Ogre::TexturePtr cNone;
    return texture ? texture->GetOgreTexture() : cNone;
}

const Ogre::TexturePtr& RenderContext::GetErrorTexture( bool isCube ) const
{
    return GetOgreTexture( isCube ? m_errorCube : m_error );
}

const Ogre::TexturePtr& RenderContext::GetWhiteTexture() const
{
    return GetOgreTexture( m_white );
}

GpuAllocation<Ogre::HardwareUniformBuffer> RenderContext::AllocateConstants( std::size_t size )
{
    size = UniformBufferAllocator::RoundUp( size );
    if ( size > m_spareSize )
    {
        const std::size_t wanted = std::max( size, cConstantsAtOnce );
        const auto fresh = GetUniformBufferAllocator().Allocate( wanted );
        if ( !fresh )
            return {};
        m_spare = fresh;
        m_spareSize = wanted;
    }
    const auto piece = m_spare;
    m_spare.m_address += size;
    m_spare.m_offset += size;
    m_spareSize -= size;
    return piece;
}

void ExecuteContexts( Ogre::RenderBackend& backend, std::span<Ogre::RenderContext* const> contexts )
{
    if ( contexts.empty() )
        return;
    {
        const ProfilerScope zone( "NotifyDependentContextPreCommit" );
        for ( std::size_t i = 1; i < contexts.size(); ++i )
            contexts[i - 1]->prepareDependentContext( contexts[i] );
    }
    const ProfilerScope zone( "CommitFrame" );
    backend.executeContext( contexts );
}

} // namespace Vorl
