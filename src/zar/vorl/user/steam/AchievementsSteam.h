#pragma once

#include <platform/steam/Callback.h>
#include <platform/steam/UserStats.h>

#include <vorl/base/Map.h>
#include <vorl/user/Achievements.h>

namespace Vorl
{

/// The achievements of Steam's account, whichever user they are asked for. Until somebody has signed in and
/// the game's statistics have arrived, nothing is unlocked; what is asked for after the sign-in waits for them.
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
    void RequestStats();
    void OnUserStatsReceived( const Steam::UserStatsReceived_t& record );
    void OnAchievementStored( const Steam::UserAchievementStored_t& record );

    std::uint64_t m_gameId;

    struct Waiting
    {
        bool isUnlocked = false;
        std::uint64_t current = 0;
        std::uint64_t maximum = 0;
    };

    /// What is asked for before the statistics are there. Null once they are, or while nobody has signed in.
    Waiting* FindWaiting( const UtfString& name );

    /// Tells once of a name that Steam refuses.
    void ReportRefused( const char* message, const UtfString& name );

    Map<UtfString, Waiting> m_waiting;
    FlatSet<UtfString> m_refused;
    bool m_hasFailed = false; ///< the last request for the statistics
    bool m_hasUser = false;
    bool m_hasStats = false;
    Steam::CCallback<AchievementsSteam, Steam::UserStatsReceived_t> m_statsReceived{
        this, &AchievementsSteam::OnUserStatsReceived };
    Steam::CCallback<AchievementsSteam, Steam::UserAchievementStored_t> m_achievementStored{
        this, &AchievementsSteam::OnAchievementStored };
};

} // namespace Vorl
