#pragma once

#include <vorl/platform/PlatformUserContext.h>
#include <vorl/user/UserInfo.h>

namespace Vorl
{

/// What the Microsoft platform knows of a user; null for one whom it did not sign in.
inline const PlatformUserContext* GetUserContext( const UserInfo& user )
{
    return dynamic_cast<const PlatformUserContext*>( user.platformData.get() );
}

inline Gdk::XUser* GetUserHandle( const UserInfo& user )
{
    const PlatformUserContext* context = GetUserContext( user );
    return context ? context->GetUser() : nullptr;
}

inline std::uint64_t GetXboxUserId( const UserInfo& user )
{
    const PlatformUserContext* context = GetUserContext( user );
    return context ? context->GetXboxUserId() : 0;
}

} // namespace Vorl
