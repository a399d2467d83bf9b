#include <vorl/perf/Profiler.h>

#include <algorithm>
#include <thread>
#include <utility>

#include <vorl/base/SingletonFactory.h>
#include <vorl/report/Report.h>

namespace Vorl
{

constinit std::atomic<int> Detail::g_profilerPluginCount = 0;

static constinit thread_local const ProfilerZone* t_openZone = nullptr;

const ProfilerZone* GetOpenProfilerZone()
{
    return t_openZone;
}

void Detail::BeginProfilerZone( ProfilerZone& zone )
{
    zone.outer = std::exchange( t_openZone, &zone );
    Profiler::Instance()->VisitPlugins( [&]( ProfilerPlugin* plugin ) { plugin->BeginZone( zone ); } );
}

void Detail::EndProfilerZone( const ProfilerZone& zone )
{
    Profiler::Instance()->VisitPlugins( [&]( ProfilerPlugin* plugin ) { plugin->EndZone( zone ); } );
    t_openZone = zone.outer;
}

void Detail::BeginProfilerFrame( const char* name )
{
    Profiler::Instance()->VisitPlugins( [&]( ProfilerPlugin* plugin ) { plugin->BeginFrame( name ); } );
}

void Detail::EndProfilerFrame( const char* name )
{
    Profiler::Instance()->VisitPlugins( [&]( ProfilerPlugin* plugin ) { plugin->EndFrame( name ); } );
}

void Detail::PassProfilerValue( const char* name, float value, int flags )
{
    Profiler::Instance()->VisitPlugins(
        [&]( ProfilerPlugin* plugin ) { plugin->ReportValue( name, value, flags ); } );
}

Profiler* Profiler::Instance()
{
    return GetSingleton<Profiler>();
}

Profiler::Profiler()
    : m_plugins( MakeUnique<Plugins>().release() )
{
}

void Profiler::AddPlugin( ProfilerPlugin* plugin )
{
    const std::lock_guard lock( m_mutex );
    auto plugins = MakeUnique<Plugins>( *m_plugins.load() );
    plugins->push_back( plugin );
    Replace( plugins.release() );
}

void Profiler::RemovePlugin( ProfilerPlugin* plugin )
{
    const std::lock_guard lock( m_mutex );
    auto plugins = MakeUnique<Plugins>( *m_plugins.load() );
    const auto found = std::find( plugins->begin(), plugins->end(), plugin );
    VORL_ASSERT( found != plugins->end() );
    if ( found == plugins->end() )
        return;
    plugins->erase( found );
    Replace( plugins.release() );
}

void Profiler::Replace( Plugins* plugins )
{
    Detail::g_profilerPluginCount = int( plugins->size() );
    Plugins* old = m_plugins.exchange( plugins );
    for ( Visitors& visitors : m_visitors )
        while ( visitors.count.load() != 0 )
            std::this_thread::yield();
    DestroyAndFree<Plugins>( GetDefaultAllocatorCore(), old );
}

std::atomic<int>& Profiler::EnterVisit()
{
    static constinit std::atomic<unsigned> next = 0;
    thread_local const unsigned place = next++ % m_visitors.size();
    std::atomic<int>& visitors = m_visitors[int( place )].count;
    visitors.fetch_add( 1 );
    return visitors;
}

} // namespace Vorl
