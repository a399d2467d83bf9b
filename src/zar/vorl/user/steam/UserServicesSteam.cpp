#include <vorl/user/steam/UserServicesSteam.h>

#include <platform/steam/Callback.h>
#include <platform/steam/Client.h>

#include <vorl/base/Lexical.h>

namespace Vorl
{

using namespace Steam;

void UserServicesSteam::Update( float seconds )
{
    SteamAPI_RunCallbacks();
    UserServices::Update( seconds );
}

UserInfo SignInSteam::MakeUser( const SignInRequest& )
{
    const char* name =
        m_users.empty() ? SteamFriends()->GetFriendPersonaName( SteamUser()->GetSteamID() ) : "guest";
    return UserInfo( lexical_cast<UtfString>( m_users.size() ), {}, name );
}

void PresenceSteam::SetPresence( const UserInfo&, const UtfString& token )
{
    SteamFriends()->SetRichPresence( "steam_display", ( UtfString( "#" ) + token ).c_str() );
}

} // namespace Vorl
