#pragma once

#include <vorl/user/SignIn.h>

namespace Vorl
{

/// Unlocks achievements, by the names that the platform has for them. It follows the sign-in service, and can
/// act for a user from the frame after their sign-in, or as soon as the platform has answered.
///
///     achievements.SetAchievementProgress( user, "COLLECTOR", found, 100 );
class Achievements
    : public SignInListener
    , public UserService
{
public:
    void Initialize() override;

    /// Opens the platform's own view of them, and tells whether it did.
    virtual bool ShowAchievements() = 0;

    virtual void UnlockAchievement( const UserInfo& user, const UtfString& name ) = 0;

    /// Reaching the maximum unlocks it.
    virtual void SetAchievementProgress(
        const UserInfo& user, const UtfString& name, std::uint64_t current, std::uint64_t maximum ) = 0;
    virtual bool IsAchievementUnlocked( const UserInfo& user, const UtfString& name ) = 0;
};

class AchievementsDummy final : public Achievements
{
public:
    bool ShowAchievements() override { return false; }

    void UnlockAchievement( const UserInfo&, const UtfString& ) override {}

    void SetAchievementProgress( const UserInfo&, const UtfString&, std::uint64_t, std::uint64_t ) override {}

    bool IsAchievementUnlocked( const UserInfo&, const UtfString& ) override { return false; }
};

} // namespace Vorl
