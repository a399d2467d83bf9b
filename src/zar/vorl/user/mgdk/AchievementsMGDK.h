#pragma once

#include <vorl/user/Achievements.h>

namespace Vorl
{

/// The achievements of each user of the Microsoft platform. What the platform refuses is reported.
class AchievementsMGDK final : public Achievements
{
public:
    void Update( float seconds ) override;
    void OnUserStatusChanged( const UserInfo& user, UserStatus status ) override;

    /// The platform has its own way to them.
    bool ShowAchievements() override { return true; }

    void UnlockAchievement( const UserInfo& user, const UtfString& name ) override;
    void SetAchievementProgress(
        const UserInfo& user, const UtfString& name, std::uint64_t current, std::uint64_t maximum ) override;
    bool IsAchievementUnlocked( const UserInfo& user, const UtfString& name ) override;
};

} // namespace Vorl
