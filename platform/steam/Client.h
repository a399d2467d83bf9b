#pragma once

#include <platform/steam/Types.h>

/// The client that runs beside the game: its account, other people's names, and its overlay.
namespace Steam
{

bool SteamAPI_IsSteamRunning();
bool SteamAPI_Init();

struct PersonaStateChange_t
{
    static constexpr int cId = 304;
    static constexpr int cNameChanged = 0x1;
    static constexpr int cNameFirstSet = 0x400;

    SteamId user = 0;
    int changes = 0;
};

struct ISteamUser
{
    SteamId GetSteamID();
};

struct ISteamFriends
{
    /// Empty while the name is not known.
    const char* GetFriendPersonaName( SteamId user );

    /// True when the name has to be fetched; a PersonaStateChange_t tells of its arrival.
    bool RequestUserInformation( SteamId user, bool nameOnly );

    bool SetRichPresence( const char* key, const char* value );
    void ActivateGameOverlay( const char* page );
    void ActivateGameOverlayToWebPage( const char* link, int mode );
};

struct ISteamUtils
{
    bool IsOverlayEnabled();
    AppId GetAppID();
};

ISteamUser* SteamUser();
ISteamFriends* SteamFriends();
ISteamUtils* SteamUtils();

} // namespace Steam
