#include <platform/steam/UserStats.h>

#include <algorithm>

#include <platform/steam/Host.h>

namespace Steam
{
namespace
{

Achievement* FindAchievement( const char* call, const char* name )
{
    Host& host = GetHost();
    return host.Accepts( call ) && host.statsReceived && *name ? &host.achievements[name] : nullptr;
}

std::pair<const std::string, Board>* FindBoard( BoardHandle handle )
{
    auto& boards = GetHost().boards;
    const auto found =
        std::ranges::find_if( boards, [&]( const auto& entry ) { return entry.second.handle == handle; } );
    return found != boards.end() ? &*found : nullptr;
}

std::vector<RankedScore> SelectRows( const Board& board, BoardRequest request, int first, int last )
{
    const Host& host = GetHost();
    int origin = 0;
    if ( request == BoardRequest::AroundUser )
    {
        const auto own = std::ranges::find( board.scores, host.localUser, &Score::user );
        if ( own == board.scores.end() )
            return {};
        origin = int( own - board.scores.begin() ) + 1;
    }
    std::vector<RankedScore> rows;
    int rank = 0;
    for ( const Score& score : board.scores )
    {
        const int place = ++rank - origin;
        const auto person = host.people.find( score.user );
        const bool isFriend = person != host.people.end() && person->second.isFriend;
        if ( request == BoardRequest::Friends ? isFriend || score.user == host.localUser
                                              : place >= first && place <= last )
            rows.push_back( { score, rank } );
    }
    return rows;
}

} // namespace

void Board::Enter( Score score )
{
    const auto isBetter = [this]( const Score& left, const Score& right )
    { return order == BoardOrder::Descending ? left.value > right.value : left.value < right.value; };
    if ( const auto old = std::ranges::find( scores, score.user, &Score::user ); old != scores.end() )
    {
        if ( !isBetter( score, *old ) )
            return;
        scores.erase( old );
    }
    const auto place = std::ranges::upper_bound( scores, score, isBetter );
    scores.insert( place, std::move( score ) );
}

bool ISteamUserStats::RequestCurrentStats()
{
    Host& host = GetHost();
    if ( !host.Accepts( __func__ ) )
        return false;
    const Result result = host.ResultOf( __func__ );
    host.Notify( __func__, UserStatsReceived_t{ host.appId, result, host.localUser } ).before = [result]
    { GetHost().statsReceived |= result == Result::Ok; };
    return true;
}

bool ISteamUserStats::GetAchievement( const char* name, bool* achieved )
{
    const Achievement* achievement = FindAchievement( __func__, name );
    if ( achievement )
        *achieved = achievement->achieved;
    return achievement;
}

bool ISteamUserStats::SetAchievement( const char* name )
{
    Host& host = GetHost();
    Achievement* achievement = FindAchievement( __func__, name );
    if ( achievement && !std::exchange( achievement->achieved, true ) )
    {
        host.Notify( __func__, UserStatsStored_t{ host.appId, Result::Ok } );
        host.Notify( __func__, UserAchievementStored_t{ host.appId, false, name } );
    }
    return achievement;
}

bool ISteamUserStats::IndicateAchievementProgress(
    const char* name, std::uint32_t current, std::uint32_t maximum )
{
    Achievement* achievement = FindAchievement( __func__, name );
    if ( achievement )
        *achievement = { achievement->achieved, current, maximum };
    return achievement;
}

CallHandle ISteamUserStats::FindOrCreateLeaderboard( const char* name, BoardOrder order, BoardDisplay )
{
    return GetHost().Start( __func__,
        [&]
        {
            const Board& board = GetHost().boards.try_emplace( name, Board{ order, {} } ).first->second;
            return LeaderboardFindResult_t{ board.handle, true };
        } );
}

const char* ISteamUserStats::GetLeaderboardName( BoardHandle board )
{
    const auto* found = FindBoard( board );
    return found && GetHost().Accepts( __func__ ) ? found->first.c_str() : "";
}

int ISteamUserStats::GetLeaderboardEntryCount( BoardHandle board )
{
    const auto* found = FindBoard( board );
    return found ? int( found->second.scores.size() ) : 0;
}

CallHandle ISteamUserStats::DownloadLeaderboardEntries(
    BoardHandle board, BoardRequest request, int first, int last )
{
    Host& host = GetHost();
    const auto* found = FindBoard( board );
    if ( !found )
        return 0;
    const RowsHandle handle = NewHandle();
    const CallHandle call = host.Start( __func__,
        [&]
        {
            const auto& rows = host.downloadedRows[handle] =
                SelectRows( found->second, request, first, last );
            return LeaderboardScoresDownloaded_t{ board, handle, int( rows.size() ) };
        } );
    if ( call )
        host.answers.back().after = [handle] { GetHost().downloadedRows.erase( handle ); };
    return call;
}

bool ISteamUserStats::GetDownloadedLeaderboardEntry(
    RowsHandle rows, int index, BoardRow* row, std::int32_t* details, int detailCapacity )
{
    Host& host = GetHost();
    const auto found = host.downloadedRows.find( rows );
    if ( !host.Accepts( __func__ ) || found == host.downloadedRows.end() ||
         std::size_t( index ) >= found->second.size() )
        return false;
    const auto& [score, rank] = found->second[std::size_t( index )];
    *row = { score.user, rank, score.value, int( score.details.size() ) };
    std::copy_n( score.details.begin(), std::min( row->detailCount, detailCapacity ), details );
    return true;
}

CallHandle ISteamUserStats::UploadLeaderboardScore(
    BoardHandle board, UploadMethod, std::int32_t score, const std::int32_t* details, int detailCount )
{
    auto* found = FindBoard( board );
    if ( !found )
        return 0;
    return GetHost().Start( __func__,
        [&]
        {
            found->second.Enter( { GetHost().localUser, score, { details, details + detailCount } } );
            return LeaderboardScoreUploaded_t{ true };
        } );
}

} // namespace Steam
