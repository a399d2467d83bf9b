#include <vorl/user/BackEnds.h>
#include <vorl/user/steam/AchievementsSteam.h>
#include <vorl/user/steam/LeaderboardsSteam.h>
#include <vorl/user/steam/PlatformInventorySteam.h>
#include <vorl/user/steam/UserServicesSteam.h>
#include <vorl/user/steam/WorkshopSteam.h>

namespace Vorl
{

static const bool s_filed[] = {
    FileUserService<UserServices, UserServicesSteam>( UserPlatform::Steam ),
    FileUserService<SignIn, SignInSteam>( UserPlatform::Steam ),
    FileUserService<Achievements, AchievementsSteam>( UserPlatform::Steam ),
    FileUserService<Leaderboards, LeaderboardsSteam>( UserPlatform::Steam ),
    FileUserService<Presence, PresenceSteam>( UserPlatform::Steam ),
    FileUserService<Workshop, WorkshopSteam>( UserPlatform::Steam ),
    FileUserService<PlatformInventory, PlatformInventorySteam>( UserPlatform::Steam ),
};

} // namespace Vorl
