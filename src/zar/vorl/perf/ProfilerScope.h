#pragma once

#include <atomic>
#include <source_location>

namespace Vorl
{

/// A stretch of a thread's time: what it does, and where in the code.
struct ProfilerZone
{
    const char* name;
    int flags;
    std::source_location location;
    const ProfilerZone* outer = nullptr; ///< the one that it lies in
};

/// The innermost zone of the calling thread, for other threads that work along in it. Null while nobody listens.
const ProfilerZone* GetOpenProfilerZone();

namespace Detail
{
/// How many plug-ins listen; scopes cost one look at it while there are none.
extern constinit std::atomic<int> g_profilerPluginCount;

inline bool IsProfilerListening()
{
    return g_profilerPluginCount.load( std::memory_order_relaxed ) != 0;
}

void BeginProfilerZone( ProfilerZone& zone );
void EndProfilerZone( const ProfilerZone& zone );
void BeginProfilerFrame( const char* name );
void EndProfilerFrame( const char* name );
void PassProfilerValue( const char* name, float value, int flags );
} // namespace Detail

/// Marks the time until the end of the block as a zone of the profiler:
///
///     ProfilerScope zone( "BuildBlas" );
class ProfilerScope
{
public:
    explicit ProfilerScope(
        const char* name, int flags = 0, std::source_location location = std::source_location::current() )
        : m_zone{ name, flags, location }
        , m_open( Detail::IsProfilerListening() )
    {
        if ( m_open ) [[unlikely]]
            Detail::BeginProfilerZone( m_zone );
    }

    ~ProfilerScope()
    {
        if ( m_open ) [[unlikely]]
            Detail::EndProfilerZone( m_zone );
    }

    ProfilerScope( const ProfilerScope& ) = delete;
    ProfilerScope& operator=( const ProfilerScope& ) = delete;

private:
    ProfilerZone m_zone;
    bool m_open;
};

/// Marks the time until the end of the block as one pass of a loop that goes on: the application's frames,
/// the rounds of a worker.
class ProfilerFrameScope
{
public:
    explicit ProfilerFrameScope( const char* name )
        : m_name( name )
        , m_open( Detail::IsProfilerListening() )
    {
        if ( m_open ) [[unlikely]]
            Detail::BeginProfilerFrame( m_name );
    }

    ~ProfilerFrameScope()
    {
        if ( m_open ) [[unlikely]]
            Detail::EndProfilerFrame( m_name );
    }

    ProfilerFrameScope( const ProfilerFrameScope& ) = delete;
    ProfilerFrameScope& operator=( const ProfilerFrameScope& ) = delete;

private:
    const char* m_name;
    bool m_open;
};

/// Gives the profiler a number to draw over time.
inline void ReportProfilerValue( const char* name, float value, int flags = 0 )
{
    if ( Detail::IsProfilerListening() ) [[unlikely]]
        Detail::PassProfilerValue( name, value, flags );
}

} // namespace Vorl
