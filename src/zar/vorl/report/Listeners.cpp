#include <vorl/report/Listeners.h>

#include <algorithm>
#include <mutex>
#include <shared_mutex>

namespace Vorl
{

namespace
{

struct Listener
{
    ReportListener function = nullptr;
    void* context = nullptr;

    bool operator==( const Listener& ) const = default;
};

constinit std::shared_mutex g_mutex;
constinit Listener g_listeners[16];

constinit thread_local bool t_isNotifying = false;

/// Puts `present` in the place of `absent`, if there is one.
bool Replace( const Listener& absent, const Listener& present )
{
    const std::lock_guard lock( g_mutex );
    Listener* const place = std::find( std::begin( g_listeners ), std::end( g_listeners ), absent );
    if ( place == std::end( g_listeners ) )
        return false;
    *place = present;
    return true;
}

} // namespace

void AddReportListener( ReportListener listener, void* context )
{
    if ( !Replace( {}, { listener, context } ) )
        VORL_ABORT( "Too many report listeners" );
}

void RemoveReportListener( ReportListener listener, void* context )
{
    Replace( { listener, context }, {} );
}

void NotifyListeners( const Report& report )
{
    if ( t_isNotifying )
        return;

    struct Notifying
    {
        Notifying() { t_isNotifying = true; }

        ~Notifying() { t_isNotifying = false; }
    } notifying;

    const std::shared_lock lock( g_mutex );
    for ( const Listener& listener : g_listeners )
        if ( listener.function )
            listener.function( report, listener.context );
}

} // namespace Vorl
