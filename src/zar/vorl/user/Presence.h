#pragma once

#include <vorl/user/UserInfo.h>
#include <vorl/user/UserService.h>

namespace Vorl
{

/// Tells a user's friends what they are doing in the game.
class Presence : public UserService
{
public:
    /// The token names a text that the platform keeps. Nobody learns whether it arrived.
    virtual void SetPresence( const UserInfo& user, const UtfString& token ) = 0;
};

class PresenceDummy final : public Presence
{
public:
    void SetPresence( const UserInfo&, const UtfString& ) override {}
};

} // namespace Vorl
