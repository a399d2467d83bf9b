#include <vorl/user/steam/SteamClient.h>

#include <vorl/report/Message.h>

namespace Vorl
{

void ShowOverlayPage( const char* prefix, std::uint64_t number )
{
    if ( Steam::SteamUtils()->IsOverlayEnabled() )
        Steam::SteamFriends()->ActivateGameOverlayToWebPage( Message( prefix, std::int64_t( number ) ), 0 );
}

} // namespace Vorl
