#pragma once

#include <vorl/user/UserInfo.h>
#include <vorl/user/UserService.h>

namespace Vorl
{

enum class SignInStatus
{
    Done = 0,
    InProgress = 1,
    NotSignedIn = 2 ///< before the first attempt, and after one that failed
};

enum class UserStatus
{
    SignedIn = 0,
    SignedOut = 1
};

enum class ControllerChange
{
    Attached = 0,
    Detached = 1
};

struct SignInRequest
{
    Vector<ControllerId> controllerIds;
    bool clearSignedInUsers = false; ///< Microsoft platform: forget all others, without telling the listeners
    UtfString userId;                ///< the user's key; empty lets the service choose
    bool allowUi = false;            ///< Microsoft platform: it may show its account picker
};

/// Hears who comes and goes. In a call it may sign users in, and add or remove listeners, itself included.
class SignInListener
{
public:
    virtual void OnUserStatusChanged( const UserInfo&, UserStatus ) {}

    virtual void OnControllerChanged( const UserInfo&, ControllerId, ControllerChange ) {}

protected:
    ~SignInListener() = default;
};

/// Knows who plays, and with which controllers.
///
///     if ( signIn.SignInUser( { .controllerIds = { pad } } ) == SignInStatus::Done )
///         Greet( signIn.GetUsers().back().name );
class SignIn : public UserService
{
public:
    /// In the order in which they came or last changed.
    virtual Vector<UserInfo> GetUsers() const = 0;

    /// A user who is signed in already gets the request's controllers in place of their own.
    virtual SignInStatus SignInUser( const SignInRequest& request ) = 0;
    virtual SignInStatus GetSignInStatus() const = 0;

    /// A listener is added once, and removed before it goes.
    virtual void AddListener( SignInListener* listener ) = 0;
    virtual void RemoveListener( SignInListener* listener ) = 0;
};

} // namespace Vorl
