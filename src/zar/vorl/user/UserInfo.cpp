#include <vorl/user/UserInfo.h>

#include <algorithm>

namespace Vorl
{

UserInfo::UserInfo(
    UtfString key, ControllerId controller, UtfString name, SharedPtr<UserPlatformData> platformData )
    : name( std::move( name ) )
    , key( std::move( key ) )
    , platformData( std::move( platformData ) )
{
    if ( controller.GetType() != INPUT_DEVICE_INVALID )
        controllers.push_back( controller );
}

void UserInfo::AddController( ControllerId controller )
{
    if ( std::find( controllers.begin(), controllers.end(), controller ) == controllers.end() )
        controllers.push_back( controller );
}

UtfString UserInfo::ToString() const
{
    UtfString text = UtfString( "User name : " ) + name + ", user id:" + key + ", controller id : ";
    for ( const ControllerId& controller : controllers )
        text += controller.ToString();
    return text;
}

} // namespace Vorl
