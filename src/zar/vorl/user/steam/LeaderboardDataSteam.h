#pragma once

#include <array>

#include <platform/steam/Callback.h>
#include <platform/steam/Client.h>
#include <platform/steam/UserStats.h>

#include <vorl/base/Variant.h>
#include <vorl/user/Leaderboards.h>

namespace Vorl
{

/// One view of one board. It looks for the board when it is made, and again when it is used without one, and keeps the
/// rows of its last download.
class LeaderboardDataSteam
{
public:
    LeaderboardDataSteam( Steam::BoardRequest kind, const UtfString& name, bool higherIsBetter );

    void RequestEntries();
    void UploadScore( const LeaderboardScore& score );

    LeaderboardStatus GetStatus() const { return m_board ? m_status : LeaderboardStatus::Unavailable; }

    const LeaderboardEntry* GetEntries() const { return m_entries.data(); }

    /// 0 unless the status is Ready.
    int GetEntryCount() const { return m_entryCount; }

    int GetTotalEntryCount() const { return m_totalCount; }

private:
    void FindBoard();
    void OnFindResult( const Steam::LeaderboardFindResult_t& record, bool ioFailure );
    void OnScoresDownloaded( const Steam::LeaderboardScoresDownloaded_t& record, bool ioFailure );
    void OnPersonaStateChange( const Steam::PersonaStateChange_t& record );

    const Steam::BoardRequest m_kind;
    const UtfString m_name;
    const bool m_higherIsBetter;
    Optional<LeaderboardScore> m_waitingScore; ///< the best one, until the board is found
    Steam::BoardHandle m_board = 0;
    bool m_isReported = false; ///< that there is no such board
    LeaderboardStatus m_status = LeaderboardStatus::NothingRequested;
    std::array<LeaderboardEntry, Leaderboards::cMaxEntries> m_entries;
    int m_entryCount = 0;
    int m_totalCount = 0;

    Steam::CCallResult<LeaderboardDataSteam, Steam::LeaderboardFindResult_t> m_find;
    Steam::CCallResult<LeaderboardDataSteam, Steam::LeaderboardScoresDownloaded_t> m_download;
    Steam::CCallback<LeaderboardDataSteam, Steam::PersonaStateChange_t> m_personaChange{
        this, &LeaderboardDataSteam::OnPersonaStateChange };
};

} // namespace Vorl
