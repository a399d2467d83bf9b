#include <platform/steam/Callback.h>

#include <platform/steam/Host.h>

namespace Steam
{
namespace
{

struct Listener
{
    Binding* binding;
    int callbackId;
};

/// They belong to the program and outlast Host::Reset.
struct Bindings
{
    std::map<std::uint64_t, Listener> listeners; ///< by a rising number
    std::map<CallHandle, Binding*> calls;
};

Bindings& GetBindings()
{
    static Bindings s_bindings;
    return s_bindings;
}

void Notify( const Answer& answer )
{
    const auto& listeners = GetBindings().listeners;
    const std::uint64_t end = NewHandle();
    for ( auto next = listeners.begin(); next != listeners.end() && next->first < end; )
    {
        const auto [number, listener] = *next;
        if ( listener.callbackId == answer.callbackId )
            listener.binding->Deliver( answer.record.get(), false );
        next = listeners.upper_bound( number );
    }
}

void Deliver( const Answer& answer )
{
    if ( answer.before )
        answer.before();
    if ( !answer.call )
        Notify( answer );
    else if ( const auto waiting = GetBindings().calls.extract( answer.call ) )
        waiting.mapped()->Deliver( answer.record.get(), answer.ioFailure );
    if ( answer.after )
        answer.after();
}

} // namespace

std::uint64_t NewHandle()
{
    static std::uint64_t s_last = 0;
    return ++s_last;
}

void SteamAPI_RunCallbacks()
{
    Host& host = GetHost();
    std::list<Answer> due;
    for ( auto next = host.answers.begin(); next != host.answers.end(); )
        if ( const auto answer = next++; !host.held.contains( answer->cause ) )
            due.splice( due.end(), host.answers, answer );
    for ( const Answer& answer : due )
        Deliver( answer );
}

void SteamAPI_RegisterCallback( Binding* binding, int callbackId )
{
    GetBindings().listeners.emplace( NewHandle(), Listener{ binding, callbackId } );
}

void SteamAPI_UnregisterCallback( Binding* binding )
{
    std::erase_if(
        GetBindings().listeners, [&]( const auto& entry ) { return entry.second.binding == binding; } );
}

void SteamAPI_RegisterCallResult( Binding* binding, CallHandle call )
{
    GetBindings().calls[call] = binding;
}

void SteamAPI_UnregisterCallResult( Binding* binding, CallHandle call )
{
    auto& calls = GetBindings().calls;
    if ( const auto found = calls.find( call ); found != calls.end() && found->second == binding )
        calls.erase( found );
}

} // namespace Steam
