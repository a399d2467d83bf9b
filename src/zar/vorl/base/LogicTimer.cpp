#include <vorl/base/LogicTimer.h>

#include <atomic>

#include <vorl/base/Clamp.h>

namespace Vorl
{

static constinit std::atomic<std::int64_t> g_now = 0;

LogicTimer::LogicTimer( float seconds )
    : start( Now() )
    // Some hundred thousand years are as good as forever, and fit.
    , limit( start + std::int64_t( Clamp( seconds * 1000000.0f, -0x1p62f, 0x1p62f ) ) )
{
}

std::int64_t LogicTimer::Now()
{
    return g_now.load( std::memory_order_relaxed );
}

void LogicTimer::Advance( std::int64_t microseconds )
{
    g_now.fetch_add( microseconds, std::memory_order_relaxed );
}

} // namespace Vorl
