#include <vorl/user/steam/WorkshopSteam.h>

#include <algorithm>

#include <vorl/base/Lexical.h>
#include <vorl/base/OutsideText.h>
#include <vorl/user/steam/SteamClient.h>
#include <vorl/user/steam/WorkshopItemDescriptionSteam.h>

namespace Vorl
{

using namespace Steam;

namespace
{

constexpr std::uint32_t cFirstPage = 1;

/// Takes the callback as a copy, since it may set the next one.
template<class Callback, class... Arguments>
void CallIfSet( Callback callback, const Arguments&... arguments )
{
    if ( callback )
        callback( arguments... );
}

} // namespace

WorkshopSteam::WorkshopSteam( const UtfString& appId )
    : m_appId( lexical_cast<AppId>( appId ) )
{
}

bool WorkshopSteam::Describe( std::uint64_t id, Insertion insert )
{
    auto description = MakeUnique<WorkshopItemDescriptionSteam>( id );
    WorkshopItemDescriptionSteam& inserted = *description;
    if ( !( this->*insert )( std::move( description ) ) )
        return false;
    inserted.RequestDetails();
    return true;
}

void WorkshopSteam::CreateItem( CreateCallback callback )
{
    m_creation.Set(
        SteamUGC()->CreateItem( m_appId, cCommunityFileType ), this, &WorkshopSteam::OnCreateItemResult );
    m_onCreated = std::move( callback );
}

void WorkshopSteam::OnCreateItemResult( const CreateItemResult_t& record, bool ioFailure )
{
    using enum Steam::Result;
    const Steam::Result result = ioFailure ? Fail : record.result;
    const bool needsAgreement = !ioFailure && record.needsLegalAgreement;
    if ( result == Banned )
        LogInfo( "The user creating the item is currently banned in the community." );
    else if ( result == Timeout )
        LogInfo( "The operation took longer than expected, have the user retry the create process..." );
    else if ( result == NotLoggedOn )
        LogInfo( "The user is not currently logged into Steam." );
    else if ( result == Ok && needsAgreement )
        ShowOverlayPage( "steam://url/CommunityFilePage/", record.id );
    CallIfSet( m_onCreated, std::int32_t( result ), result == Ok ? record.id : 0, needsAgreement );
}

void WorkshopSteam::LoadSubscribedItems( InstalledCallback callback )
{
    m_onInstalled = std::move( callback );
    Vector<PublishedFileId_t> ids( SteamUGC()->GetNumSubscribedItems() );
    ids.resize( SteamUGC()->GetSubscribedItems( ids.data(), std::uint32_t( ids.size() ) ) );
    for ( const PublishedFileId_t id : ids )
        AddSubscribedItem( id );
}

void WorkshopSteam::AddSubscribedItem( std::uint64_t id )
{
    if ( FindSubscribedItem( id ) || !( SteamUGC()->GetItemState( id ) & cItemInstalled ) )
        return;
    std::uint64_t sizeOnDisk = 0;
    std::uint32_t timeStamp = 0;
    char folder[1024] = "";
    if ( !SteamUGC()->GetItemInstallInfo( id, &sizeOnDisk, folder, sizeof( folder ), &timeStamp ) )
        return;
    CallIfSet( m_onInstalled, UtfString( folder ) );
    Describe( id, &Workshop::InsertSubscribedItem );
}

void WorkshopSteam::SearchItems( const UtfString& text, std::uint32_t queryType, SearchCallback callback )
{
    if ( m_isSearching )
        return LogInfo( "Already in search mode. Wait for results!!!" );
    m_isSearching = true;
    m_onSearched = std::move( callback );
    m_searchQuery.Reset(
        SteamUGC()->CreateQueryAllUGCRequest( queryType, cMatchAllItems, m_appId, m_appId, cFirstPage ) );
    SteamUGC()->AddRequiredTag( m_searchQuery.Get(), text.c_str() );
    m_search.Set(
        SteamUGC()->SendQueryUGCRequest( m_searchQuery.Get() ), this, &WorkshopSteam::OnSearchItems );
    ClearSearchResults(); // last, as the text may be one of theirs
}

void WorkshopSteam::OnSearchItems( const SteamUGCQueryCompleted_t& record, bool ioFailure )
{
    if ( ioFailure )
        return LogInfo( "OnSearchItems failed" );
    LogInfo( Message( "OnSearchItems items ", record.matching ) );
    for ( std::uint32_t index = 0; index < record.returned; ++index )
    {
        ItemDetails details;
        if ( !SteamUGC()->GetQueryUGCResult( record.query, index, &details ) )
            LogInfo( "Could not get details from GetQueryUGCResult in OnSearchItems method" );
        else if ( !Describe( details.id, &Workshop::InsertSearchResult ) )
            LogInfo( Message( "Item : ", details.id, " already exist" ) );
    }
}

void WorkshopSteam::Update( float )
{
    if ( !m_isSearching || m_search.IsActive() )
        return;
    m_searchQuery.Reset();
    if ( !std::ranges::all_of( GetSearchResults(), &WorkshopItemDescription::IsComplete ) )
        return;
    m_isSearching = false;
    CallIfSet( std::exchange( m_onSearched, nullptr ) );
}

void WorkshopSteam::DownloadItem( std::uint64_t id, DownloadCallback callback )
{
    m_onDownloaded = std::move( callback );
    // Steam fetches a new subscription by itself.
    SteamUGC()->SubscribeItem( id );
    constexpr std::uint32_t cOutdated = cItemInstalled | cItemNeedsUpdate;
    if ( ( SteamUGC()->GetItemState( id ) & cOutdated ) == cOutdated && SteamUGC()->DownloadItem( id, true ) )
        LogInfo( Message( "Starting to download : ", id ) );
    else
        LogInfo( Message( "SteamUGC()->DownloadItem failed with item ", id ) );
}

void WorkshopSteam::OnWorkshopItemInstalled( const ItemInstalled_t& record )
{
    if ( record.appId != m_appId )
        return;
    AddSubscribedItem( record.id );
    CallIfSet( m_onDownloaded, record.id );
}

bool WorkshopSteam::GetDownloadProgress( std::uint64_t id, std::uint64_t& downloaded, std::uint64_t& total )
{
    return SteamUGC()->GetItemDownloadInfo( id, &downloaded, &total );
}

void WorkshopSteam::UnsubscribeItem( std::uint64_t id )
{
    SteamUGC()->UnsubscribeItem( id );
    m_subscribedItems.erase( id );
}

void WorkshopSteam::VoteItem( std::uint64_t id, bool up )
{
    m_vote.Set( SteamUGC()->SetUserItemVote( id, up ), this, &WorkshopSteam::OnVoteResult );
}

void WorkshopSteam::OnVoteResult( const SetUserItemVoteResult_t& record, bool ioFailure )
{
    if ( ioFailure || record.result != Steam::Result::Ok )
        LogInfo( "Could not vote." );
    else
        LogInfo( Message( "Vote success on item : ", record.id, " . Your vote : ", record.up ) );
}

} // namespace Vorl
