#include <platform/win32/Event.h>

#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>

namespace Win32
{
namespace
{

struct Event
{
    bool manualReset = false;
    bool set = false;
    std::condition_variable changed;
};

struct Events
{
    std::mutex mutex;
    std::map<HANDLE, std::shared_ptr<Event>> open;
    std::uintptr_t lastHandle = 0;

    std::shared_ptr<Event> Find( HANDLE handle ) const
    {
        const auto found = open.find( handle );
        return found == open.end() ? nullptr : found->second;
    }
};

Events& GetEvents()
{
    static Events& s_events = *new Events; // never destroyed, like the host
    return s_events;
}

} // namespace

HANDLE CreateEventW( void*, bool manualReset, bool initialState, const char16_t* )
{
    Events& events = GetEvents();
    const std::lock_guard lock( events.mutex );
    const HANDLE handle = reinterpret_cast<HANDLE>( ++events.lastHandle );
    events.open[handle] = std::make_shared<Event>( manualReset, initialState );
    return handle;
}

bool SetEvent( HANDLE handle )
{
    Events& events = GetEvents();
    const std::lock_guard lock( events.mutex );
    const auto event = events.Find( handle );
    if ( !event )
        return false;
    event->set = true;
    event->changed.notify_all();
    return true;
}

WaitResult WaitForSingleObjectEx( HANDLE handle, unsigned milliseconds, bool )
{
    Events& events = GetEvents();
    std::unique_lock lock( events.mutex );
    const auto event = events.Find( handle );
    if ( !event )
        return WAIT_FAILED;
    const auto isSet = [&event] { return event->set; };
    if ( milliseconds == INFINITE )
        event->changed.wait( lock, isSet );
    else if ( !event->changed.wait_for( lock, std::chrono::milliseconds( milliseconds ), isSet ) )
        return WAIT_TIMEOUT;
    event->set = event->manualReset;
    return WAIT_OBJECT_0;
}

bool CloseHandle( HANDLE handle )
{
    Events& events = GetEvents();
    const std::lock_guard lock( events.mutex );
    return events.open.erase( handle ) != 0;
}

} // namespace Win32
