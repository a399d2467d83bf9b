#pragma once

#include <platform/gdk/User.h>

#include <vorl/user/DefaultSignIn.h>
#include <vorl/user/Request.h>

namespace Vorl
{

/// Signs in the accounts of the Microsoft platform, one at a time; the platform also signs them out and moves
/// pads between them. A user gets the keyboard and the mouse, and a sign-in is done once they have a controller.
/// Listeners hear of a change before the list of users shows it.
class SignInMGDK final : public DefaultSignIn
{
public:
    explicit SignInMGDK( const UtfString& scid );
    ~SignInMGDK() override;

    SignInStatus SignInUser( const SignInRequest& request ) override;

    SignInStatus GetSignInStatus() const override { return m_status; }

private:
    void OnUserAdded( Gdk::XAsyncBlock& block );
    void OnUserChanged( Gdk::XUserLocalId localId, Gdk::XUserChangeEvent event );
    void OnDeviceMoved( const Gdk::XUserDeviceAssociationChange& change );

    /// Tells the listeners, then changes the user and moves them to the end of the list.
    void ChangeController( const UserInfo& user, ControllerId controllerId, ControllerChange change );

    UtfString m_scid;
    SignInStatus m_status = SignInStatus::NotSignedIn;
    Gdk::RegistrationToken m_userChanges = 0;
    Gdk::RegistrationToken m_deviceChanges = 0;
    RequestLink m_requests;
};

} // namespace Vorl
