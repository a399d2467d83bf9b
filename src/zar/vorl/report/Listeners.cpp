#include <vorl/report/Listeners.h>

#include <mutex>
#include <vector>

namespace Vorl
{

namespace
{

struct Listener
{
    ReportListener function = nullptr;
    void* context = nullptr;
};

constinit std::recursive_mutex g_mutex;
constinit Listener g_listeners[16];

} // namespace

void AddReportListener( ReportListener listener, void* context )
{
    const std::lock_guard lock( g_mutex );
    for ( Listener& slot : g_listeners )
    {
        if ( !slot.function )
        {
            slot = { listener, context };
            return;
        }
    }
}

void RemoveReportListener( ReportListener listener, void* context )
{
    const std::lock_guard lock( g_mutex );
    for ( Listener& slot : g_listeners )
        if ( slot.function == listener && slot.context == context )
            slot = {};
}

void NotifyListeners( const Report& report )
{
    const std::lock_guard lock( g_mutex );
    for ( const Listener& listener : g_listeners )
        if ( listener.function )
            listener.function( report, listener.context );
}

} // namespace Vorl
