#include <vorl/world/RunInParallel.h>

#include <memory>
#include <optional>
#include <thread>

#include <vorl/concurrent/Executor.h>
#include <vorl/entity/ComponentAccessChecker.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/platform/Thread.h>

namespace Vorl
{
namespace
{

/// The numbers of one call. Whoever comes when all are taken touches nothing else, so the caller waits only for those
/// that are being worked on, and never for a worker to wake up.
class Loop
{
public:
    Loop( std::size_t count, const std::function<void( std::size_t )>& function )
        : m_function( function )
        , m_count( count )
    {
    }

    /// Whether there are numbers that nobody has taken.
    bool HasWork() const { return m_next < m_count; }

    void Work()
    {
        const auto own = ComponentAccessChecker::GetThreadRights();
        std::size_t done = 0;
        std::optional<ProfilerScope> zone; // the profiler sees a helper in the zone of the caller
        for ( std::size_t index = m_next++; index < m_count; index = m_next++, ++done )
        {
            if ( m_zone && done == 0 && m_zone != GetOpenProfilerZone() )
                zone.emplace( m_zone->name, m_zone->flags, m_zone->location );
            ComponentAccessChecker::SetThreadRights( m_rights );
            GetInlineExecutor().Submit( [&] { m_function( index ); } ); // which reports what it throws
        }
        zone.reset();
        ComponentAccessChecker::SetThreadRights( own );
        if ( done != 0 && ( m_done += done ) == m_count )
            m_done.notify_one();
    }

    void Wait() const
    {
        // The last ones mostly end sooner than a sleeper would be up again.
        const auto end = std::chrono::steady_clock::now() + std::chrono::microseconds( 50 );
        while ( m_done != m_count && std::chrono::steady_clock::now() < end )
            std::this_thread::yield();
        for ( std::size_t done = m_done; done != m_count; done = m_done )
            m_done.wait( done );
    }

private:
    const std::function<void( std::size_t )>& m_function;
    const std::size_t m_count;
    const ComponentAccessChecker::Rights m_rights = ComponentAccessChecker::GetThreadRights();
    const ProfilerZone* const m_zone = GetOpenProfilerZone();
    std::atomic<std::size_t> m_next = 0;
    std::atomic<std::size_t> m_done = 0;
};

/// Calls so many helpers. Each calls its part of the others, so that the caller is soon at work itself.
void CallHelpers( const std::shared_ptr<Loop>& loop, int count )
{
    for ( const int part : { ( count + 1 ) / 2, count / 2 } )
        if ( part > 0 && loop->HasWork() )
            GetDefaultTaskExecutor().Submit(
                [loop, part]
                {
                    CallHelpers( loop, part - 1 );
                    loop->Work();
                } );
}

} // namespace

void RunInParallel( std::size_t count, const std::function<void( std::size_t )>& function, int maxWorkers )
{
    const int threadCount = std::min( GetParallelThreadCount( count ), maxWorkers );
    if ( threadCount <= 1 )
        return Loop( count, function ).Work();

    const auto loop = std::make_shared<Loop>( count, function );
    CallHelpers( loop, threadCount - 1 );
    loop->Work();
    loop->Wait();
}

int GetParallelThreadCount( std::size_t parts )
{
    return int( std::min<std::size_t>( parts, GetHardwareThreadCount() ) );
}

} // namespace Vorl
