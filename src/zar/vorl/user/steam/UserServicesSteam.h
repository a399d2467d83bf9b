#pragma once

#include <vorl/user/DefaultSignIn.h>
#include <vorl/user/Presence.h>
#include <vorl/user/UserServices.h>

namespace Vorl
{

/// Lets Steam deliver its answers at the start of every update, and at no other time.
class UserServicesSteam final : public UserServices
{
public:
    void Update( float seconds ) override;
};

/// The first user has the name of Steam's account, the others are called "guest". Their keys count from 0.
class SignInSteam final : public DefaultSignIn
{
private:
    UserInfo MakeUser( const SignInRequest& request ) override;
};

/// The presence of Steam's account, whichever user it is set for.
class PresenceSteam final : public Presence
{
public:
    void SetPresence( const UserInfo& user, const UtfString& token ) override;
};

} // namespace Vorl
