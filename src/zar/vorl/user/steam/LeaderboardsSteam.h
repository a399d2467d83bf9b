#pragma once

#include <vorl/user/steam/LeaderboardDataSteam.h>

namespace Vorl
{

/// Steam's leaderboards. A board that was not added, or is not found, is Unavailable and has no rows.
class LeaderboardsSteam final : public Leaderboards
{
public:
    void Update( float seconds ) override;

    void AddLeaderboard( const UtfString& name, bool higherIsBetter, const UtfString& displayText ) override;
    void Clear() override;
    void UploadScore( const UserInfo& user, const UtfString& name, const LeaderboardScore& score ) override;
    void RequestScores( const UtfString& name, LeaderboardView view ) override;
    void RequestFriendsScores( const UtfString& name ) override;
    LeaderboardStatus GetRequestStatus( LeaderboardView view ) const override;
    const LeaderboardEntry* GetEntries( LeaderboardView view ) const override;
    int GetEntryCount( LeaderboardView view ) const override;
    int GetTotalEntryCount( LeaderboardView view ) const override;
    void ShowProfile( std::uint64_t userId, const UtfString& displayText ) override;

private:
    /// In the order of Steam::BoardRequest.
    using Views = std::array<UniquePtr<LeaderboardDataSteam>, 3>;

    // Null for a board that is not there.
    LeaderboardDataSteam* FindView( const UtfString& name, LeaderboardView view ) const;
    /// Tells once of a name that was never added.
    LeaderboardDataSteam* FindAddedView( const UtfString& name, LeaderboardView view );
    LeaderboardDataSteam* FindViewToRead( LeaderboardView view ) const;

    Map<UtfString, Views> m_views;
    FlatSet<UtfString> m_unknown;
    UtfString m_currentName;
    UtfString m_friendsName;
};

} // namespace Vorl
