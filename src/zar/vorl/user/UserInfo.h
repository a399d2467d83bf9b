#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/input/ControllerId.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/platform/UserPlatformData.h>

namespace Vorl
{

/// Somebody who plays, as the sign-in service knows them. One built empty stands for nobody.
struct UserInfo
{
    UtfString name;
    UtfString key; ///< tells the user from all others
    Vector<ControllerId> controllers;
    SharedPtr<UserPlatformData> platformData; ///< null where the platform keeps none
    bool isGuest = false;

    UserInfo() = default;

    /// A controller of the invalid type is none.
    UserInfo( UtfString key, ControllerId controller, UtfString name,
        SharedPtr<UserPlatformData> platformData = nullptr );

    /// Appends a controller that the user does not have yet.
    void AddController( ControllerId controller );

    UtfString ToString() const;
};

inline bool IsValidUser( const UserInfo& user )
{
    return !user.key.empty();
}

} // namespace Vorl
