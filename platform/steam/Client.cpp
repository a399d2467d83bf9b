#include <platform/steam/Client.h>

#include <platform/steam/Host.h>

namespace Steam
{

bool SteamAPI_IsSteamRunning()
{
    return GetHost().running;
}

bool SteamAPI_Init()
{
    return GetHost().running && GetHost().Accepts( __func__ );
}

SteamId ISteamUser::GetSteamID()
{
    return GetHost().localUser;
}

const char* ISteamFriends::GetFriendPersonaName( SteamId user )
{
    const auto found = GetHost().people.find( user );
    return found != GetHost().people.end() && !found->second.nameIsLate ? found->second.name.c_str() : "";
}

bool ISteamFriends::RequestUserInformation( SteamId user, bool )
{
    Host& host = GetHost();
    const auto found = host.people.find( user );
    if ( found == host.people.end() || !found->second.nameIsLate )
        return false;
    host.Notify( __func__, PersonaStateChange_t{ user, PersonaStateChange_t::cNameFirstSet } ).before = [user]
    { GetHost().people[user].nameIsLate = false; };
    return true;
}

bool ISteamFriends::SetRichPresence( const char* key, const char* value )
{
    if ( !GetHost().Accepts( __func__ ) )
        return false;
    GetHost().presence[key] = value;
    return true;
}

void ISteamFriends::ActivateGameOverlay( const char* page )
{
    GetHost().overlayPages.push_back( page );
}

void ISteamFriends::ActivateGameOverlayToWebPage( const char* link, int )
{
    GetHost().overlayPages.push_back( link );
}

bool ISteamUtils::IsOverlayEnabled()
{
    return GetHost().overlayEnabled;
}

AppId ISteamUtils::GetAppID()
{
    return GetHost().appId;
}

} // namespace Steam
