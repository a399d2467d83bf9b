#pragma once

#include <vorl/base/ListenerList.h>
#include <vorl/user/SignIn.h>

namespace Vorl
{

/// Signs users in at once and without a platform. The platforms' back ends build on its lists.
class DefaultSignIn : public SignIn
{
public:
    Vector<UserInfo> GetUsers() const override { return m_users; }

    SignInStatus SignInUser( const SignInRequest& request ) override;

    SignInStatus GetSignInStatus() const override { return SignInStatus::Done; }

    void AddListener( SignInListener* listener ) override;
    void RemoveListener( SignInListener* listener ) override;

protected:
    /// The user for a request that names nobody who is signed in.
    virtual UserInfo MakeUser( const SignInRequest& request );

    /// A copy, as listeners may change the list; an invalid user for an unknown key.
    UserInfo FindUser( UtfStringView key ) const;
    void RemoveUser( UtfStringView key );
    void AddUserIfAbsent( const UserInfo& user );

    void NotifyUserStatusChanged( const UserInfo& user, UserStatus status );
    void NotifyControllerChanged( const UserInfo& user, ControllerId controller, ControllerChange change );

    Vector<UserInfo> m_users;

private:
    ListenerList<SignInListener> m_listeners;
};

} // namespace Vorl
