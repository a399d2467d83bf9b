#pragma once

#include <platform/steam/Callback.h>

#include <vorl/user/Workshop.h>
#include <vorl/user/steam/WorkshopQuery.h>

namespace Vorl
{

/// Steam's workshop. A search brings the first page of what matches.
class WorkshopSteam final : public Workshop
{
public:
    explicit WorkshopSteam( const UtfString& appId );

    /// Ends a search that waits for nothing more.
    void Update( float seconds ) override;

    void CreateItem( CreateCallback callback ) override;
    void LoadSubscribedItems( InstalledCallback callback ) override;
    void AddSubscribedItem( std::uint64_t id ) override;
    void SearchItems( const UtfString& text, std::uint32_t queryType, SearchCallback callback ) override;
    void DownloadItem( std::uint64_t id, DownloadCallback callback ) override;
    bool GetDownloadProgress( std::uint64_t id, std::uint64_t& downloaded, std::uint64_t& total ) override;
    void UnsubscribeItem( std::uint64_t id ) override;
    void VoteItem( std::uint64_t id, bool up ) override;

private:
    using Insertion = bool ( Workshop::* )( UniquePtr<WorkshopItemDescription>&& );

    /// Puts a new description into one of the lists and has it filled; false when the list has the item.
    bool Describe( std::uint64_t id, Insertion insert );

    void OnCreateItemResult( const Steam::CreateItemResult_t& record, bool ioFailure );
    void OnSearchItems( const Steam::SteamUGCQueryCompleted_t& record, bool ioFailure );
    void OnVoteResult( const Steam::SetUserItemVoteResult_t& record, bool ioFailure );
    void OnWorkshopItemInstalled( const Steam::ItemInstalled_t& record );

    Steam::AppId m_appId;
    CreateCallback m_onCreated;
    InstalledCallback m_onInstalled;
    SearchCallback m_onSearched;
    DownloadCallback m_onDownloaded;

    bool m_isSearching = false;
    WorkshopQuery m_searchQuery;

    Steam::CCallResult<WorkshopSteam, Steam::CreateItemResult_t> m_creation;
    Steam::CCallResult<WorkshopSteam, Steam::SteamUGCQueryCompleted_t> m_search;
    Steam::CCallResult<WorkshopSteam, Steam::SetUserItemVoteResult_t> m_vote;
    Steam::CCallback<WorkshopSteam, Steam::ItemInstalled_t> m_itemInstalled{
        this, &WorkshopSteam::OnWorkshopItemInstalled };
};

} // namespace Vorl
