#include <vorl/user/mgdk/SignInMGDK.h>

#include <vorl/base/Lexical.h>
#include <vorl/base/StringFormat.h>
#include <vorl/input/InputContext.h>
#include <vorl/platform/PlatformUserContext.h>
#include <vorl/report/Report.h>
#include <vorl/base/OutsideText.h>
#include <vorl/user/mgdk/UserServicesMGDK.h>

namespace Vorl
{

using namespace Gdk;

namespace
{

struct AddUserCall
{
    XAsyncBlock block;
};

UtfString KeyOf( XUserLocalId localId )
{
    return lexical_cast<UtfString>( localId );
}

Vector<ControllerId> ListControllers()
{
    Vector<Controller*> controllers;
    if ( InputContext* input = InputContext::Instance() )
        input->GetControllers( controllers );
    Vector<ControllerId> ids;
    for ( const Controller* controller : controllers )
        ids.push_back( controller->GetControllerId() );
    return ids;
}

/// The controller whose index is the hash of a device's text; without one, an invalid one with that index.
ControllerId FindController( const Vector<ControllerId>& controllers, const DeviceId& device )
{
    UtfString text = "[";
    for ( const std::uint8_t byte : device )
        text += StringFormat( "%02X", byte );
    const std::uint64_t hash = StringHash::CalcHash( text + "]" );
    const auto found = std::ranges::find( controllers, hash, &ControllerId::index );
    return found != controllers.end() ? *found : ControllerId{ INPUT_DEVICE_INVALID, hash };
}

UserInfo ReadUser( XUserHandle handle, const UtfString& scid )
{
    XUserLocalId localId = 0;
    XUserGetLocalId( handle, &localId );
    char gamertag[cModernGamertagBytes] = "";
    std::size_t used = 0;
    XUserGetModernGamertag( handle, sizeof( gamertag ), gamertag, &used );

    UserInfo user( KeyOf( localId ), {}, UtfStringView( gamertag, used ),
        MakeShared<PlatformUserContext>( handle, scid ) );
    XUserGetIsGuest( handle, &user.isGuest );
    for ( const ControllerId& id : ListControllers() )
        if ( id.GetType() == INPUT_DEVICE_KEYBOARD || id.GetType() == INPUT_DEVICE_MOUSE )
            user.AddController( id );
    return user;
}

} // namespace

SignInMGDK::SignInMGDK( const UtfString& scid )
    : m_scid( scid )
{
    const XTaskQueueHandle queue = UserServicesMGDK::GetTaskQueue();
    const auto onUser = []( void* self, XUserLocalId localId, XUserChangeEvent event )
    { static_cast<SignInMGDK*>( self )->OnUserChanged( localId, event ); };
    const auto onDevice = []( void* self, const XUserDeviceAssociationChange* change )
    { static_cast<SignInMGDK*>( self )->OnDeviceMoved( *change ); };
    XUserRegisterForChangeEvent( queue, this, onUser, &m_userChanges );
    XUserRegisterForDeviceAssociationChanged( queue, this, onDevice, &m_deviceChanges );
}

SignInMGDK::~SignInMGDK()
{
    XUserUnregisterForDeviceAssociationChanged( m_deviceChanges, false );
    XUserUnregisterForChangeEvent( m_userChanges, false );
}

SignInStatus SignInMGDK::SignInUser( const SignInRequest& request )
{
    if ( m_status == SignInStatus::InProgress )
        return m_status;
    if ( request.clearSignedInUsers )
        m_users.clear();
    const XUserAddOptions options = request.allowUi ? XUserAddOptions::AllowUi : XUserAddOptions::None;
    const bool started = StartPlatformCall<AddUserCall>(
        m_requests, [&]( AddUserCall& call ) { return XUserAddAsync( options, &call.block ); },
        [this]( AddUserCall& call, HRESULT ) { OnUserAdded( call.block ); } );
    return m_status = started ? SignInStatus::InProgress : SignInStatus::NotSignedIn;
}

void SignInMGDK::OnUserAdded( XAsyncBlock& block )
{
    XUserHandle handle = nullptr;
    if ( const HRESULT result = XUserAddResult( &block, &handle ); result < 0 )
    {
        LogInfo( StringFormat( "[ERROR] XUserAddResult=0x%x", unsigned( result ) ).c_str() );
        m_status = SignInStatus::NotSignedIn;
        return;
    }
    const UserInfo user = ReadUser( handle, m_scid );
    if ( !user.controllers.empty() && m_status == SignInStatus::InProgress )
        m_status = SignInStatus::Done;
    NotifyUserStatusChanged( user, UserStatus::SignedIn );
    AddUserIfAbsent( user );
}

void SignInMGDK::OnUserChanged( XUserLocalId localId, XUserChangeEvent event )
{
    const UserInfo user = FindUser( KeyOf( localId ) );
    if ( event != XUserChangeEvent::SignedOut || !IsValidUser( user ) )
        return;
    NotifyUserStatusChanged( user, UserStatus::SignedOut );
    RemoveUser( user.key );
}

void SignInMGDK::OnDeviceMoved( const XUserDeviceAssociationChange& change )
{
    // A sign-in that a listener starts is not ended by this device.
    const bool wasInProgress = m_status == SignInStatus::InProgress;
    if ( const UserInfo user = FindUser( KeyOf( change.oldUser ) ); IsValidUser( user ) )
        ChangeController(
            user, FindController( user.controllers, change.device ), ControllerChange::Detached );
    if ( const UserInfo user = FindUser( KeyOf( change.newUser ) ); IsValidUser( user ) )
    {
        ChangeController(
            user, FindController( ListControllers(), change.device ), ControllerChange::Attached );
        if ( wasInProgress )
            m_status = SignInStatus::Done;
    }
}

void SignInMGDK::ChangeController( const UserInfo& user, ControllerId controllerId, ControllerChange change )
{
    VORL_ASSERT( controllerId.GetType() != INPUT_DEVICE_INVALID );
    NotifyControllerChanged( user, controllerId, change );
    UserInfo changed = FindUser( user.key );
    if ( !IsValidUser( changed ) ) // a listener has cleared the list
        return;
    Vector<ControllerId>& controllers = changed.controllers;
    if ( change == ControllerChange::Attached )
        changed.AddController( controllerId );
    else
        controllers.erase(
            std::remove( controllers.begin(), controllers.end(), controllerId ), controllers.end() );
    RemoveUser( changed.key );
    AddUserIfAbsent( changed );
}

} // namespace Vorl
