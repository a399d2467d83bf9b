#pragma once

#include <platform/steam/Callback.h>
#include <platform/steam/UserStats.h>

#include <vorl/user/Achievements.h>

namespace Vorl
{

/// The achievements of Steam's account, whichever user they are asked for. Until somebody has signed in and
/// the game's statistics have arrived, nothing happens and nothing is unlocked.
class AchievementsSteam final : public Achievements
{
public:
    explicit AchievementsSteam( const UtfString& appId );

    void OnUserStatusChanged( const UserInfo& user, UserStatus status ) override;

    bool ShowAchievements() override;
    void UnlockAchievement( const UserInfo& user, const UtfString& name ) override;
    void SetAchievementProgress(
        const UserInfo& user, const UtfString& name, std::uint64_t current, std::uint64_t maximum ) override;
    bool IsAchievementUnlocked( const UserInfo& user, const UtfString& name ) override;

private:
    void OnUserStatsReceived( const Steam::UserStatsReceived_t& record );
    void OnAchievementStored( const Steam::UserAchievementStored_t& record );

    std::uint64_t m_gameId;
    bool m_hasUser = false;
    bool m_hasStats = false;
    Steam::CCallback<AchievementsSteam, Steam::UserStatsReceived_t> m_statsReceived{
        this, &AchievementsSteam::OnUserStatsReceived };
    Steam::CCallback<AchievementsSteam, Steam::UserAchievementStored_t> m_achievementStored{
        this, &AchievementsSteam::OnAchievementStored };
};

} // namespace Vorl
