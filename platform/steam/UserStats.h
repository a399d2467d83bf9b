#pragma once

#include <string>

#include <platform/steam/Types.h>

/// Achievements and leaderboards.
namespace Steam
{

using BoardHandle = std::uint64_t;
using RowsHandle = std::uint64_t;

struct UserStatsReceived_t
{
    static constexpr int cId = 1101;

    std::uint64_t gameId = 0;
    Result result = Result::None;
    SteamId user = 0;
};

struct UserStatsStored_t
{
    static constexpr int cId = 1102;

    std::uint64_t gameId = 0;
    Result result = Result::None;
};

struct UserAchievementStored_t
{
    static constexpr int cId = 1103;

    std::uint64_t gameId = 0;
    bool isGroup = false;
    std::string name;
};

struct LeaderboardFindResult_t
{
    static constexpr int cId = 1104;

    BoardHandle board = 0;
    bool found = false;
};

struct LeaderboardScoresDownloaded_t
{
    static constexpr int cId = 1105;

    BoardHandle board = 0;
    RowsHandle rows = 0; ///< can be read until the handler returns
    int rowCount = 0;
};

struct LeaderboardScoreUploaded_t
{
    static constexpr int cId = 1106;

    bool success = false;
};

struct BoardRow
{
    SteamId user = 0;
    int rank = 0; ///< from 1
    std::int32_t score = 0;
    int detailCount = 0;
};

enum class BoardOrder
{
    Ascending = 1,
    Descending = 2
};

enum class BoardDisplay
{
    Numeric = 1
};

enum class BoardRequest
{
    Global = 0,     ///< the range counts ranks
    AroundUser = 1, ///< the range counts from the user's row
    Friends = 2     ///< the user and all friends, whatever the range
};

enum class UploadMethod
{
    KeepBest = 1
};

struct ISteamUserStats
{
    /// Achievements can be used once the UserStatsReceived_t has come.
    bool RequestCurrentStats();
    bool GetAchievement( const char* name, bool* achieved );
    bool SetAchievement( const char* name );
    bool IndicateAchievementProgress( const char* name, std::uint32_t current, std::uint32_t maximum );

    CallHandle FindOrCreateLeaderboard( const char* name, BoardOrder order, BoardDisplay display );
    const char* GetLeaderboardName( BoardHandle board );
    int GetLeaderboardEntryCount( BoardHandle board );
    CallHandle DownloadLeaderboardEntries( BoardHandle board, BoardRequest request, int first, int last );
    bool GetDownloadedLeaderboardEntry(
        RowsHandle rows, int index, BoardRow* row, std::int32_t* details, int detailCapacity );
    CallHandle UploadLeaderboardScore( BoardHandle board, UploadMethod method, std::int32_t score,
        const std::int32_t* details, int detailCount );
};

ISteamUserStats* SteamUserStats();

} // namespace Steam
