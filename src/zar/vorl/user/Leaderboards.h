#pragma once

#include <vorl/base/Map.h>
#include <vorl/user/SignIn.h>

namespace Vorl
{

/// Which rows of a board. Any other value counts as Global.
enum class LeaderboardView
{
    Global = 0,
    AroundUser = 1,
    Friends = 2,
    RequestedFriends = 3 ///< for reading: the friends on the board of the last RequestFriendsScores
};

enum class LeaderboardStatus
{
    InFlight = 0,
    Failed = 1,
    Ready = 4,
    NothingRequested = 6,
    Unavailable = 7
};

struct LeaderboardEntry
{
    std::int32_t rank = 0;
    UtfString name = "ERROR_NAME";
    bool isLocalUser = false;
    std::int64_t score = 0;
    std::int64_t detail = 0;
    std::uint64_t userId = 0;
};

struct LeaderboardScore
{
    std::int64_t score = 0;
    std::int64_t detail = 0; ///< kept with the score
};

/// Tables of scores. A board can be used once the platform has found it, a frame or more after it was added:
///
///     boards.AddLeaderboard( "laps", false, "Best laps" );
///     ...
///     boards.RequestScores( "laps", LeaderboardView::Global );
///     ...
///     if ( boards.GetRequestStatus( view ) == LeaderboardStatus::Ready )
///         Show( std::span( boards.GetEntries( view ), boards.GetEntryCount( view ) ) );
class Leaderboards
    : public SignInListener
    , public UserService
{
public:
    static constexpr int cMaxEntries = 10;

    /// A board that was added before keeps its order.
    virtual void AddLeaderboard( const UtfString& name, bool higherIsBetter, const UtfString& displayText );

    /// The boards that were added, and whether higher scores rank first on them.
    const Map<UtfString, bool>& GetBoards() const { return m_boards; }

    /// Forgets all rows; the boards have to be added again.
    virtual void Clear() {}

    /// The platform keeps a user's best score.
    virtual void UploadScore(
        const UserInfo& user, const UtfString& name, const LeaderboardScore& score ) = 0;

    /// Asks for rows, and makes the board the one that is read.
    virtual void RequestScores( const UtfString& name, LeaderboardView view ) = 0;
    virtual void RequestFriendsScores( const UtfString& name ) = 0;

    virtual LeaderboardStatus GetRequestStatus( LeaderboardView view ) const = 0;

    /// The first of GetEntryCount rows; never null.
    virtual const LeaderboardEntry* GetEntries( LeaderboardView view ) const = 0;
    virtual int GetEntryCount( LeaderboardView view ) const = 0;

    /// How many rows the whole board has.
    virtual int GetTotalEntryCount( LeaderboardView view ) const = 0;

    /// InFlight once rows were requested, Unavailable when their board is.
    virtual LeaderboardStatus GetState() const { return m_state; }

    virtual void ShowProfile( std::uint64_t userId, const UtfString& displayText ) = 0;

protected:
    /// What GetEntries answers while there are no rows.
    static const LeaderboardEntry* GetDefaultEntry();

    LeaderboardStatus m_state = LeaderboardStatus::NothingRequested;

private:
    Map<UtfString, bool> m_boards;
};

class LeaderboardsDummy final : public Leaderboards
{
public:
    void UploadScore( const UserInfo&, const UtfString&, const LeaderboardScore& ) override {}

    void RequestScores( const UtfString&, LeaderboardView ) override {}

    void RequestFriendsScores( const UtfString& ) override {}

    LeaderboardStatus GetRequestStatus( LeaderboardView ) const override { return LeaderboardStatus::Failed; }

    const LeaderboardEntry* GetEntries( LeaderboardView ) const override { return GetDefaultEntry(); }

    int GetEntryCount( LeaderboardView ) const override { return 0; }

    int GetTotalEntryCount( LeaderboardView ) const override { return 0; }

    LeaderboardStatus GetState() const override { return LeaderboardStatus::Unavailable; }

    void ShowProfile( std::uint64_t, const UtfString& ) override {}
};

} // namespace Vorl
