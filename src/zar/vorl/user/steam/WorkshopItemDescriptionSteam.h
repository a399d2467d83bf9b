#pragma once

#include <platform/steam/Callback.h>
#include <platform/steam/Client.h>

#include <vorl/user/WorkshopItemDescription.h>
#include <vorl/user/steam/WorkshopQuery.h>

namespace Vorl
{

/// A description that fills itself: first with the details, then with the preview, the user's vote and the
/// number of subscribers.
class WorkshopItemDescriptionSteam final : public WorkshopItemDescription
{
public:
    using WorkshopItemDescription::WorkshopItemDescription;

    void RequestDetails();

    /// The vote and the author's name may come later.
    bool IsComplete() const override;

private:
    template<class Record>
    using CallResult = Steam::CCallResult<WorkshopItemDescriptionSteam, Record>;

    void OnUGCDetailsResult( const Steam::SteamUGCRequestUGCDetailsResult_t& record, bool ioFailure );
    void OnPreviewFileDownload( const Steam::RemoteStorageDownloadUGCResult_t& record, bool ioFailure );
    void OnItemVote( const Steam::GetUserItemVoteResult_t& record, bool ioFailure );
    void OnDetails( const Steam::SteamUGCQueryCompleted_t& record, bool ioFailure );
    void OnPersonaStateChange( const Steam::PersonaStateChange_t& record );

    WorkshopQuery m_statisticsQuery;
    CallResult<Steam::SteamUGCRequestUGCDetailsResult_t> m_details;
    CallResult<Steam::RemoteStorageDownloadUGCResult_t> m_preview;
    CallResult<Steam::GetUserItemVoteResult_t> m_vote;
    CallResult<Steam::SteamUGCQueryCompleted_t> m_statistics;
    Steam::CCallback<WorkshopItemDescriptionSteam, Steam::PersonaStateChange_t> m_personaChange{
        this, &WorkshopItemDescriptionSteam::OnPersonaStateChange };
};

} // namespace Vorl
