#include <platform/steam/Host.h>

namespace Steam
{
namespace
{

/// The interfaces hold nothing: all is in the host.
template<class Interface>
constinit Interface g_interface;

} // namespace

void Host::Reset()
{
    *this = {};
}

bool Host::Accepts( const char* call, PublishedFileId_t item ) const
{
    const auto found = items.find( item );
    return !refused.contains( call ) && ( found == items.end() || !found->second.refused.contains( call ) );
}

Result Host::ResultOf( const char* call, PublishedFileId_t item ) const
{
    const auto found = items.find( item );
    const bool fails =
        failed.contains( call ) || ( found != items.end() && found->second.failed.contains( call ) );
    return fails ? Result::Fail : Result::Ok;
}

Host& GetHost()
{
    static Host s_host;
    return s_host;
}

ISteamUser* SteamUser()
{
    return &g_interface<ISteamUser>;
}

ISteamFriends* SteamFriends()
{
    return &g_interface<ISteamFriends>;
}

ISteamUtils* SteamUtils()
{
    return &g_interface<ISteamUtils>;
}

ISteamUserStats* SteamUserStats()
{
    return &g_interface<ISteamUserStats>;
}

ISteamInventory* SteamInventory()
{
    return &g_interface<ISteamInventory>;
}

ISteamUGC* SteamUGC()
{
    return &g_interface<ISteamUGC>;
}

ISteamRemoteStorage* SteamRemoteStorage()
{
    return &g_interface<ISteamRemoteStorage>;
}

} // namespace Steam
