#include <vorl/user/steam/AchievementsSteam.h>

#include <algorithm>
#include <limits>

#include <platform/steam/Client.h>

#include <vorl/base/Lexical.h>
#include <vorl/base/OutsideText.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using namespace Steam;

AchievementsSteam::AchievementsSteam( const UtfString& appId )
    : m_gameId( lexical_cast<std::uint64_t>( appId ) )
{
}

void AchievementsSteam::OnUserStatusChanged( const UserInfo&, UserStatus status )
{
    if ( status == UserStatus::SignedIn )
    {
        m_hasUser = true;
        RequestStats();
    }
    else if ( status == UserStatus::SignedOut )
    {
        m_hasUser = m_hasStats = m_hasFailed = false;
        m_waiting.clear();
    }
}

void AchievementsSteam::RequestStats()
{
    m_hasFailed = !SteamUserStats()->RequestCurrentStats();
}

void AchievementsSteam::OnUserStatsReceived( const UserStatsReceived_t& record )
{
    if ( !m_hasUser || record.gameId != m_gameId )
        return;
    m_hasFailed = record.result != Steam::Result::Ok;
    m_hasStats |= !m_hasFailed;
    if ( !m_hasStats )
        return;
    for ( const auto& [name, waiting] : std::exchange( m_waiting, {} ) )
        if ( waiting.isUnlocked )
            UnlockAchievement( {}, name );
        else
            SetAchievementProgress( {}, name, waiting.current, waiting.maximum );
}

AchievementsSteam::Waiting* AchievementsSteam::FindWaiting( const UtfString& name )
{
    if ( m_hasStats || !m_hasUser )
        return nullptr;
    if ( m_hasFailed )
        RequestStats();
    return &m_waiting[name];
}

void AchievementsSteam::ReportRefused( const char* message, const UtfString& name )
{
    if ( m_refused.insert( name ).second )
        Assert( Message( message, " There is no '", name, "'" ) );
}

void AchievementsSteam::OnAchievementStored( const UserAchievementStored_t& record )
{
    if ( record.gameId == m_gameId )
        LogInfo( Message( "Achievement stored: '", record.name ) );
}

bool AchievementsSteam::ShowAchievements()
{
    if ( !SteamUtils()->IsOverlayEnabled() )
        return false;
    SteamFriends()->ActivateGameOverlay( "Achievements" );
    return true;
}

void AchievementsSteam::UnlockAchievement( const UserInfo&, const UtfString& name )
{
    if ( Waiting* const waiting = FindWaiting( name ) )
        waiting->isUnlocked = true;
    else if ( m_hasStats && !SteamUserStats()->SetAchievement( name.c_str() ) )
        ReportRefused( "ERROR: SetAchievement failed!", name );
}

void AchievementsSteam::SetAchievementProgress(
    const UserInfo& user, const UtfString& name, std::uint64_t current, std::uint64_t maximum )
{
    current = std::min( current, maximum );
    if ( Waiting* const waiting = FindWaiting( name ) )
        *waiting = { waiting->isUnlocked || current == maximum, current, maximum };
    if ( !m_hasStats )
        return;
    // Steam counts in 32 bits. Rounding down keeps what is not reached below the maximum.
    if ( constexpr std::uint64_t cLargest = std::numeric_limits<std::uint32_t>::max(); maximum > cLargest )
    {
        current = std::uint64_t( __uint128_t( current ) * cLargest / maximum );
        maximum = cLargest;
    }
    if ( !SteamUserStats()->IndicateAchievementProgress(
             name.c_str(), std::uint32_t( current ), std::uint32_t( maximum ) ) )
        ReportRefused( "ERROR: IndicateAchievementProgress failed!", name );
    else if ( current == maximum )
        UnlockAchievement( user, name );
}

bool AchievementsSteam::IsAchievementUnlocked( const UserInfo&, const UtfString& name )
{
    bool achieved = false;
    if ( !m_hasStats || SteamUserStats()->GetAchievement( name.c_str(), &achieved ) )
        return achieved;
    ReportRefused( "ERROR: GetAchievement failed!", name );
    return false;
}

} // namespace Vorl
