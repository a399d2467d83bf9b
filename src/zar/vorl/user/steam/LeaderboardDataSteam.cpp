#include <vorl/user/steam/LeaderboardDataSteam.h>

#include <algorithm>
#include <span>

#include <vorl/base/OutsideText.h>
#include <vorl/report/Report.h>
#include <vorl/user/Saturate.h>
#include <vorl/user/steam/SteamClient.h>

namespace Vorl
{

using namespace Steam;

LeaderboardDataSteam::LeaderboardDataSteam( BoardRequest kind, const UtfString& name, bool higherIsBetter )
    : m_kind( kind )
    , m_name( name )
    , m_higherIsBetter( higherIsBetter )
{
    FindBoard();
}

void LeaderboardDataSteam::FindBoard()
{
    if ( m_board || m_find.IsActive() )
        return;
    const BoardOrder order = m_higherIsBetter ? BoardOrder::Descending : BoardOrder::Ascending;
    m_find.Set( SteamUserStats()->FindOrCreateLeaderboard( m_name.c_str(), order, BoardDisplay::Numeric ),
        this, &LeaderboardDataSteam::OnFindResult );
}

void LeaderboardDataSteam::OnFindResult( const LeaderboardFindResult_t& record, bool ioFailure )
{
    if ( record.found && !ioFailure && m_name == SteamUserStats()->GetLeaderboardName( record.board ) )
        m_board = record.board;
    else if ( m_kind == BoardRequest::Global && !std::exchange( m_isReported, true ) )
        Assert( Message( "Steam does not find the leaderboard '", m_name, "'" ) );
    if ( m_board && m_waitingScore )
        UploadScore( *std::exchange( m_waitingScore, {} ) );
}

void LeaderboardDataSteam::RequestEntries()
{
    FindBoard();
    if ( !m_board )
    {
        m_status = LeaderboardStatus::Unavailable;
        return;
    }
    m_status = LeaderboardStatus::InFlight;
    m_entryCount = m_totalCount = 0;
    m_entries.fill( {} );
    // Ranks count from 1, places around the user from 0.
    constexpr int cRows = Leaderboards::cMaxEntries;
    const auto [first, last] =
        m_kind == BoardRequest::Global ? std::pair( 0, cRows ) : std::pair( -cRows / 2, cRows / 2 - 1 );
    m_download.Set( SteamUserStats()->DownloadLeaderboardEntries( m_board, m_kind, first, last ), this,
        &LeaderboardDataSteam::OnScoresDownloaded );
}

void LeaderboardDataSteam::OnScoresDownloaded( const LeaderboardScoresDownloaded_t& record, bool ioFailure )
{
    const bool failed = ioFailure || !record.board;
    m_status = failed ? LeaderboardStatus::Failed : LeaderboardStatus::Ready;
    m_totalCount = SteamUserStats()->GetLeaderboardEntryCount( m_board );
    m_entryCount = failed ? 0 : std::clamp( record.rowCount, 0, Leaderboards::cMaxEntries );
    for ( int i = 0; i < m_entryCount; ++i )
    {
        BoardRow row;
        std::int32_t detail = 0;
        if ( !SteamUserStats()->GetDownloadedLeaderboardEntry( record.rows, i, &row, &detail, 1 ) )
            continue;
        if ( SteamFriends()->RequestUserInformation( row.user, true ) )
            LogInfo( "LeaderboardDataSteam - data is being requested" );
        m_entries[std::size_t( i )] = { .rank = row.rank,
            .name = SteamFriends()->GetFriendPersonaName( row.user ),
            .isLocalUser = row.user == SteamUser()->GetSteamID(),
            .score = row.score,
            .detail = detail,
            .userId = row.user };
    }
}

void LeaderboardDataSteam::OnPersonaStateChange( const PersonaStateChange_t& record )
{
    if ( !TellsOfName( record ) )
        return;
    for ( LeaderboardEntry& entry : std::span( m_entries.data(), std::size_t( m_entryCount ) ) )
        if ( entry.userId == record.user && entry.name.empty() )
            entry.name = SteamFriends()->GetFriendPersonaName( record.user );
}

void LeaderboardDataSteam::UploadScore( const LeaderboardScore& score )
{
    FindBoard();
    const std::int32_t detail = SaturateTo32Bits( score.detail );
    if ( m_board )
        SteamUserStats()->UploadLeaderboardScore(
            m_board, UploadMethod::KeepBest, SaturateTo32Bits( score.score ), &detail, 1 );
    else if ( !m_waitingScore || ( m_higherIsBetter ? score.score > m_waitingScore->score
                                                    : score.score < m_waitingScore->score ) )
        m_waitingScore = score;
}

} // namespace Vorl
