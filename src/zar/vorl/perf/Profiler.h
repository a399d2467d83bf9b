#pragma once

#include <atomic>
#include <mutex>

#include <vorl/base/Array.h>
#include <vorl/base/Vector.h>
#include <vorl/perf/ProfilerScope.h>

namespace Vorl
{

/// Hears of every zone, frame and value, on the thread that they belong to. One that is added while zones
/// are open also hears the ends of those.
class ProfilerPlugin
{
public:
    virtual ~ProfilerPlugin() = default;

    virtual void BeginZone( const ProfilerZone& zone ) = 0;
    virtual void EndZone( const ProfilerZone& zone ) = 0;

    virtual void BeginFrame( const char* ) {}

    virtual void EndFrame( const char* ) {}

    virtual void ReportValue( const char*, float, int ) {}
};

/// Hands what the profiler scopes mark to the plug-ins. No lock is taken on that way.
class Profiler
{
public:
    static Profiler* Instance();

    Profiler();

    /// The plug-in stays its owner's, and hears of everything from now on until it is removed.
    void AddPlugin( ProfilerPlugin* plugin );

    /// Returns once no thread is inside the plug-in any more; not to be called from inside one.
    void RemovePlugin( ProfilerPlugin* plugin );

    /// Calls a function with every plug-in.
    template<class Function>
    void VisitPlugins( Function function )
    {
        std::atomic<int>& visitors = EnterVisit();
        for ( ProfilerPlugin* plugin : *m_plugins.load() )
            function( plugin );
        visitors.fetch_sub( 1 );
    }

private:
    using Plugins = Vector<ProfilerPlugin*>;

    /// Threads count themselves a cache line apart, so that they do not wait for each other.
    struct Visitors
    {
        std::atomic<int> count = 0;
        char distance[60];
    };

    std::atomic<int>& EnterVisit();
    void Replace( Plugins* plugins );

    std::mutex m_mutex; ///< one change of the list at a time
    std::atomic<Plugins*> m_plugins;
    Array<Visitors, 32> m_visitors;
};

} // namespace Vorl
