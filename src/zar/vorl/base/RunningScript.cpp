#include <vorl/base/RunningScript.h>

#include <atomic>

namespace Vorl
{

namespace
{

constinit thread_local const RunningScript* t_innermost = nullptr;
constinit std::atomic<const char*> g_lastStarted = "";

} // namespace

RunningScript::RunningScript( IdString name )
    : m_name( name )
    , m_caller( t_innermost )
{
    t_innermost = this;
    g_lastStarted.store( name.GetString(), std::memory_order_relaxed );
}

RunningScript::~RunningScript()
{
    t_innermost = m_caller;
}

const RunningScript* RunningScript::GetInnermost()
{
    return t_innermost;
}

const char* RunningScript::GetLastStarted()
{
    return g_lastStarted.load( std::memory_order_relaxed );
}

} // namespace Vorl
