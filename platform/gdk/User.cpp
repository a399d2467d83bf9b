#include <platform/gdk/User.h>

#include <platform/gdk/Host.h>

namespace Gdk
{

struct XGameSaveProvider
{
};

namespace
{

template<class Routine>
HRESULT Register(
    Host::Listeners<Routine>& listeners, Host::Listener<Routine> listener, RegistrationToken* token )
{
    static RegistrationToken s_last = 0;
    listeners[*token = ++s_last] = listener;
    return 0;
}

/// Queues `call` for each listener; one that leaves before its turn is passed over.
template<class Routine, class Call>
void Notify( Host::Listeners<Routine>& listeners, Call call )
{
    for ( const auto& [token, listener] : listeners )
        GetHost().tasks.push_back( { listener.queue, [&listeners, token, listener, call]( bool )
            {
                if ( listeners.contains( token ) )
                    call( listener );
            } } );
}

} // namespace

XUserHandle Host::SignIn( std::uint64_t xboxUserId )
{
    return Open( XUser{ { .xboxUserId = xboxUserId } } );
}

void Host::ChangeUser( XUserLocalId user, XUserChangeEvent event )
{
    Notify(
        userListeners, [=]( const auto& listener ) { listener.routine( listener.context, user, event ); } );
}

void Host::MoveDevice( const XUserDeviceAssociationChange& change )
{
    Notify( deviceListeners, [=]( const auto& listener ) { listener.routine( listener.context, &change ); } );
}

HRESULT XUserAddAsync( XUserAddOptions options, XAsyncBlock* block )
{
    if ( GetHost().picker == Picker::Refused )
        return E_FAIL;
    GetHost().Start( block,
        [=]
        {
            const Host& host = GetHost();
            const bool asks = options == XUserAddOptions::AllowUi;
            if ( asks && host.picker == Picker::Cancelled )
                return E_ABORT;
            block->value = asks ? host.chosenAccount : 0;
            return block->value < host.accounts.size() ? 0 : E_FAIL;
        } );
    return 0;
}

HRESULT XUserAddResult( XAsyncBlock* block, XUserHandle* user )
{
    if ( block->result >= 0 )
        *user = GetHost().Open( XUser{ GetHost().accounts.at( block->value ) } );
    return block->result;
}

void XUserCloseHandle( XUserHandle user )
{
    GetHost().Close( user );
}

HRESULT XUserGetLocalId( XUserHandle user, XUserLocalId* localId )
{
    *localId = user->account.localId;
    return 0;
}

HRESULT XUserGetIsGuest( XUserHandle user, bool* isGuest )
{
    *isGuest = user->account.isGuest;
    return 0;
}

HRESULT XUserGetModernGamertag( XUserHandle user, std::size_t capacity, char* gamertag, std::size_t* used )
{
    if ( user->account.gamertag.size() >= capacity )
        return E_INVALIDARG;
    *used = user->account.gamertag.copy( gamertag, capacity );
    gamertag[*used] = 0;
    return 0;
}

HRESULT XUserRegisterForChangeEvent(
    XTaskQueueHandle queue, void* context, UserChangeRoutine routine, RegistrationToken* token )
{
    return Register( GetHost().userListeners, { queue, context, routine }, token );
}

void XUserUnregisterForChangeEvent( RegistrationToken token, bool )
{
    GetHost().userListeners.erase( token );
}

HRESULT XUserRegisterForDeviceAssociationChanged(
    XTaskQueueHandle queue, void* context, DeviceAssociationRoutine routine, RegistrationToken* token )
{
    return Register( GetHost().deviceListeners, { queue, context, routine }, token );
}

void XUserUnregisterForDeviceAssociationChanged( RegistrationToken token, bool )
{
    GetHost().deviceListeners.erase( token );
}

HRESULT XGameSaveInitializeProvider( XUserHandle, const char*, bool, XGameSaveProviderHandle* provider )
{
    if ( GetHost().gameSaveResult >= 0 )
        *provider = GetHost().Open( XGameSaveProvider{} );
    return GetHost().gameSaveResult;
}

void XGameSaveCloseProvider( XGameSaveProviderHandle provider )
{
    GetHost().Close( provider );
}

} // namespace Gdk
