#include <vorl/drawing/FixedThreadRenderContextPool.h>

#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

FixedThreadRenderContextPool::FixedThreadRenderContextPool(
    Ogre::RenderBackend& backend, int poolSize, UtfStringView name )
    : m_backend( backend )
    , m_name( name )
    , m_poolSize( std::max( poolSize, 1 ) )
{
    if ( poolSize < 1 )
        Assert( Message( name, " gets one render context in place of ", poolSize ) );
    for ( std::size_t i = 0; i < m_poolSize; ++i )
    {
        RenderContext& context = *m_contexts.emplace_back(
            MakeUnique<RenderContext>( backend, "FixedThreadRenderContext", i != 0 ) );
        m_toExecute.push_back( &context.GetRenderSystemContext() );
        m_freeVec.Push( &context );
    }
}

FixedThreadRenderContextPool::~FixedThreadRenderContextPool()
{
    if ( IsLoggingEnabled() )
        LogWithLocation( Message( "Releasing ", m_name.c_str(), " render context pool" ) );
}

FixedThreadRenderContextPool::Loan FixedThreadRenderContextPool::AcquireRenderContext()
{
    const ProfilerScope zone( "AcquireRenderContext" );
    return { m_freeVec.Pop(), { this } };
}

void FixedThreadRenderContextPool::Releaser::operator()( RenderContext* context ) const
{
    const ProfilerScope zone( "ReleaseRenderContext" );
    pool->m_freeVec.Push( context );
}

void FixedThreadRenderContextPool::Begin()
{
    const ProfilerScope zone( "FixedThreadRenderContextPoolBegin" );
    for ( const UniquePtr<RenderContext>& context : m_contexts )
        context->BeginFrame( "RenderContextPool" );
}

RenderContext& FixedThreadRenderContextPool::GetLastRenderContext()
{
    VORL_ASSERT( m_freeVec.GetSize() == m_poolSize );
    return *m_contexts.back();
}

void FixedThreadRenderContextPool::End()
{
    const ProfilerScope zone( "FixedThreadRenderContextPoolEnd" );
    for ( const UniquePtr<RenderContext>& context : m_contexts )
        context->EndFrame();
    ExecuteContexts( m_backend, m_toExecute );
}

} // namespace Vorl
