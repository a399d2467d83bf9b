#include <vorl/user/mgdk/AchievementsMGDK.h>

#include <algorithm>
#include <limits>
#include <span>

#include <platform/gdk/Services.h>

#include <vorl/platform/PlatformResult.h>
#include <vorl/report/Report.h>
#include <vorl/user/mgdk/MGDKUserData.h>
#include <vorl/user/mgdk/UserServicesMGDK.h>

namespace Vorl
{

using namespace Gdk;

namespace
{

/// The user's online id. That their achievements are not loaded is reported.
std::uint64_t GetReadyUser( const UserInfo& user )
{
    const std::uint64_t xboxUserId = GetXboxUserId( user );
    if ( XblAchievementsManagerIsUserInitialized( xboxUserId ) < 0 )
        Assert( "ERROR: XblAchievementsManagerIsUserInitialized failed!" );
    return xboxUserId;
}

void SetPercent( const UserInfo& user, const UtfString& name, std::uint8_t percent )
{
    CheckPlatformResult(
        XblAchievementsManagerUpdateAchievement( GetReadyUser( user ), name.c_str(), percent ),
        "XblAchievementsManagerUpdateAchievement" );
}

bool IsAchieved( XblAchievementsManagerResultHandle result, UtfStringView name )
{
    const XblAchievement* achievements = nullptr;
    std::size_t count = 0;
    if ( XblAchievementsManagerResultGetAchievements( result, &achievements, &count ) < 0 )
        return false;
    for ( const XblAchievement& achievement : std::span( achievements, count ) )
        if ( name == achievement.id )
            return achievement.progressState == XblAchievementProgressState::Achieved;
    return false;
}

} // namespace

void AchievementsMGDK::Update( float )
{
    XblAchievementsManagerDoWork();
}

void AchievementsMGDK::OnUserStatusChanged( const UserInfo& user, UserStatus status )
{
    if ( status == UserStatus::SignedIn )
        CheckPlatformResult(
            XblAchievementsManagerAddLocalUser( GetUserHandle( user ), UserServicesMGDK::GetTaskQueue() ),
            "XblAchievementsManagerAddLocalUser" );
    else if ( status == UserStatus::SignedOut )
        CheckPlatformResult( XblAchievementsManagerRemoveLocalUser( GetUserHandle( user ) ),
            "XblAchievementsManagerRemoveLocalUser" );
}

void AchievementsMGDK::UnlockAchievement( const UserInfo& user, const UtfString& name )
{
    SetPercent( user, name, 100 );
}

void AchievementsMGDK::SetAchievementProgress(
    const UserInfo& user, const UtfString& name, std::uint64_t current, std::uint64_t maximum )
{
    // In whole numbers: with floats, some totals that are reached come out as 99.
    const __uint128_t percent = maximum ? __uint128_t( current ) * 100 / maximum : 0;
    SetPercent( user, name,
        std::uint8_t( std::min<__uint128_t>( percent, std::numeric_limits<std::uint8_t>::max() ) ) );
}

bool AchievementsMGDK::IsAchievementUnlocked( const UserInfo& user, const UtfString& name )
{
    XblAchievementsManagerResultHandle result = nullptr;
    if ( XblAchievementsManagerGetAchievement( GetReadyUser( user ), name.c_str(), &result ) < 0 )
        return false;
    const bool isAchieved = IsAchieved( result, name );
    XblAchievementsManagerResultCloseHandle( result );
    return isAchieved;
}

} // namespace Vorl
