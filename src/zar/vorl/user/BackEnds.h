#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

/// Where a back end serves, and the text that its classes are given if their constructors take one.
enum class UserPlatform
{
    Steam,     ///< the description's "STEAM_ID"
    Microsoft, ///< its "SCID"
    Any,       ///< its name
    Count
};

template<class Interface>
using UserServiceFactory = UniquePtr<Interface> ( * )( const UtfString& text );

template<class Interface>
constinit inline UserServiceFactory<Interface> g_userServiceFactories[int( UserPlatform::Count )]{};

/// A back end says which class serves an interface, or UserServices itself, while static objects are
/// constructed. Always true:
///
///     static const bool s_filed = FileUserService<SignIn, SignInSteam>( UserPlatform::Steam );
template<class Interface, class Class>
bool FileUserService( UserPlatform platform )
{
    g_userServiceFactories<Interface>[int( platform )] = []( const UtfString& text ) -> UniquePtr<Interface>
    {
        if constexpr ( std::is_constructible_v<Class, const UtfString&> )
            return MakeUnique<Class>( text );
        else
            return MakeUnique<Class>();
    };
    return true;
}

} // namespace Vorl
