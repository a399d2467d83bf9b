#include <platform/steam/Ugc.h>

#include <algorithm>
#include <cstdio>

#include <platform/steam/Host.h>

namespace Steam
{
namespace
{

/// The answer to a subscription and to its end, which nobody reads.
struct SubscriptionChanged
{
    static constexpr int cId = 0;
};

template<class Map>
typename Map::mapped_type* Find( Map& map, std::uint64_t key )
{
    const auto found = map.find( key );
    return found != map.end() ? &found->second : nullptr;
}

WorkshopItem* FindItem( PublishedFileId_t id )
{
    return Find( GetHost().items, id );
}

Result ResultFor( const WorkshopItem* item )
{
    return item ? Result::Ok : Result::FileNotFound;
}

ItemDetails Describe( PublishedFileId_t id )
{
    const WorkshopItem* item = FindItem( id );
    ItemDetails details = item ? item->details : ItemDetails{};
    details.id = id;
    details.result = ResultFor( item );
    details.preview = item && item->preview ? id : 0;
    return details;
}

/// The item at a place of a query's answer, or 0.
PublishedFileId_t ItemAt( const char* call, QueryHandle handle, std::uint32_t index )
{
    const Query* query = Find( GetHost().queries, handle );
    if ( !query || index >= query->results.size() || !GetHost().Accepts( call, query->results[index] ) )
        return 0;
    return FindItem( query->results[index] ) ? query->results[index] : 0;
}

/// Fills a query with its page, and answers how many items match.
std::uint32_t Search( Query& query )
{
    std::vector<PublishedFileId_t> found;
    for ( const auto& [id, item] : GetHost().items )
        if ( std::ranges::includes( item.tags, query.tags ) )
            found.push_back( id );
    if ( query.type == cQueryBestFirst )
        std::ranges::stable_sort(
            found, std::greater(), []( PublishedFileId_t id ) { return FindItem( id )->details.score; } );
    else if ( query.type == cQueryNewestFirst )
        std::ranges::stable_sort( found, std::greater(),
            []( PublishedFileId_t id ) { return FindItem( id )->details.timeCreated; } );
    const auto startOfPage = [&]( std::size_t page )
    { return found.begin() + std::ptrdiff_t( std::min( ( page - 1 ) * cResultsPerPage, found.size() ) ); };
    query.results.assign( startOfPage( query.page ), startOfPage( query.page + 1 ) );
    return std::uint32_t( found.size() );
}

QueryHandle AddQuery( const char* call, Query query )
{
    if ( !GetHost().Accepts( call ) )
        return 0;
    return GetHost().queries.emplace( NewHandle(), std::move( query ) ).first->first;
}

void Download( PublishedFileId_t id, WorkshopItem& item )
{
    if ( item.state & cItemDownloading )
        return;
    item.state |= cItemDownloading;
    GetHost().Notify( "DownloadItem", ItemInstalled_t{ GetHost().appId, id } ).before = [id]
    {
        if ( WorkshopItem* item = FindItem( id ) )
            item->state = item->state & cItemSubscribed ? cItemSubscribed | cItemInstalled : 0;
    };
}

} // namespace

CallHandle ISteamUGC::CreateItem( AppId, int )
{
    Host& host = GetHost();
    return host.Start( __func__,
        [&]
        {
            if ( host.creationResult != Result::Ok )
                return CreateItemResult_t{ host.creationResult, 0, host.needsLegalAgreement };
            const PublishedFileId_t id = host.items.empty() ? 1 : host.items.rbegin()->first + 1;
            host.items[id].details.owner = host.localUser;
            return CreateItemResult_t{ Result::Ok, id, host.needsLegalAgreement };
        } );
}

CallHandle ISteamUGC::RequestUGCDetails( PublishedFileId_t id, std::uint32_t )
{
    return GetHost().Start(
        __func__, [&] { return SteamUGCRequestUGCDetailsResult_t{ Describe( id ) }; }, id );
}

CallHandle ISteamUGC::SetUserItemVote( PublishedFileId_t id, bool up )
{
    const auto vote = [&]
    {
        WorkshopItem* item = FindItem( id );
        if ( item )
            item->vote = up ? Vote::Up : Vote::Down;
        return SetUserItemVoteResult_t{ id, ResultFor( item ), up };
    };
    return GetHost().Start( __func__, vote, id );
}

CallHandle ISteamUGC::GetUserItemVote( PublishedFileId_t id )
{
    const WorkshopItem* item = FindItem( id );
    const Vote vote = item ? item->vote : Vote::None;
    const GetUserItemVoteResult_t record{
        id, ResultFor( item ), vote == Vote::Up, vote == Vote::Down, vote == Vote::Skipped };
    return GetHost().Start(
        __func__, [&] { return record; }, id );
}

QueryHandle ISteamUGC::CreateQueryAllUGCRequest(
    std::uint32_t queryType, int, AppId, AppId, std::uint32_t page )
{
    return page > 0 ? AddQuery( __func__, { queryType, page, {}, {} } ) : 0;
}

QueryHandle ISteamUGC::CreateQueryUGCDetailsRequest( const PublishedFileId_t* ids, std::uint32_t count )
{
    return AddQuery( __func__, { 0, 0, {}, { ids, ids + count } } );
}

bool ISteamUGC::AddRequiredTag( QueryHandle handle, const char* tag )
{
    Query* query = Find( GetHost().queries, handle );
    if ( query && *tag )
        query->tags.insert( tag );
    return query;
}

CallHandle ISteamUGC::SendQueryUGCRequest( QueryHandle handle )
{
    Query* query = Find( GetHost().queries, handle );
    if ( !query )
        return 0;
    const auto run = [&]
    {
        const auto matching = query->page ? Search( *query ) : std::uint32_t( query->results.size() );
        return SteamUGCQueryCompleted_t{
            handle, Result::Ok, std::uint32_t( query->results.size() ), matching };
    };
    return GetHost().Start( __func__, run, query->page || query->results.empty() ? 0 : query->results[0] );
}

bool ISteamUGC::GetQueryUGCResult( QueryHandle query, std::uint32_t index, ItemDetails* details )
{
    const PublishedFileId_t id = ItemAt( __func__, query, index );
    if ( id )
        *details = Describe( id );
    return id;
}

bool ISteamUGC::GetQueryUGCStatistic(
    QueryHandle query, std::uint32_t index, int statistic, std::uint64_t* value )
{
    const PublishedFileId_t id = ItemAt( __func__, query, index );
    if ( !id || statistic != cStatisticUniqueSubscriptions )
        return false;
    *value = FindItem( id )->subscribers;
    return true;
}

bool ISteamUGC::ReleaseQueryUGCRequest( QueryHandle query )
{
    return GetHost().queries.erase( query );
}

CallHandle ISteamUGC::SubscribeItem( PublishedFileId_t id )
{
    const auto subscribe = [&]
    {
        if ( WorkshopItem* item = FindItem( id ) )
        {
            item->subscribers += !( item->state & cItemSubscribed );
            item->state |= cItemSubscribed;
            if ( !( item->state & cItemInstalled ) )
                Download( id, *item );
        }
        return SubscriptionChanged{};
    };
    return GetHost().Start( __func__, subscribe, id );
}

CallHandle ISteamUGC::UnsubscribeItem( PublishedFileId_t id )
{
    const auto unsubscribe = [&]
    {
        if ( WorkshopItem* item = FindItem( id ) )
            item->state = 0;
        return SubscriptionChanged{};
    };
    return GetHost().Start( __func__, unsubscribe, id );
}

std::uint32_t ISteamUGC::GetNumSubscribedItems()
{
    return std::uint32_t( std::ranges::count_if(
        GetHost().items, []( const auto& entry ) { return entry.second.state & cItemSubscribed; } ) );
}

std::uint32_t ISteamUGC::GetSubscribedItems( PublishedFileId_t* ids, std::uint32_t capacity )
{
    std::uint32_t count = 0;
    for ( const auto& [id, item] : GetHost().items )
        if ( item.state & cItemSubscribed && count < capacity )
            ids[count++] = id;
    return count;
}

std::uint32_t ISteamUGC::GetItemState( PublishedFileId_t id )
{
    const WorkshopItem* item = FindItem( id );
    return item ? item->state : 0;
}

bool ISteamUGC::GetItemInstallInfo( PublishedFileId_t id, std::uint64_t* sizeOnDisk, char* folder,
    std::uint32_t folderCapacity, std::uint32_t* timeStamp )
{
    if ( !GetHost().Accepts( __func__, id ) || !( GetItemState( id ) & cItemInstalled ) )
        return false;
    const WorkshopItem& item = *FindItem( id );
    *sizeOnDisk = std::uint64_t( item.details.fileSize );
    *timeStamp = item.details.timeUpdated;
    std::snprintf( folder, folderCapacity, "%s", item.folder.c_str() );
    return true;
}

bool ISteamUGC::GetItemDownloadInfo( PublishedFileId_t id, std::uint64_t* downloaded, std::uint64_t* total )
{
    if ( !( GetItemState( id ) & cItemDownloading ) )
        return false;
    *downloaded = FindItem( id )->bytesDownloaded;
    *total = std::uint64_t( FindItem( id )->details.fileSize );
    return true;
}

bool ISteamUGC::DownloadItem( PublishedFileId_t id, bool )
{
    WorkshopItem* item = FindItem( id );
    if ( !GetHost().Accepts( __func__, id ) || !item )
        return false;
    Download( id, *item );
    return true;
}

// A preview has the number of its item.

CallHandle ISteamRemoteStorage::UGCDownload( FileHandle file, std::uint32_t )
{
    const WorkshopItem* item = FindItem( file );
    if ( !item || !item->preview )
        return 0;
    const RemoteStorageDownloadUGCResult_t record{ Result::Ok, file, GetHost().appId,
        item->statedPreviewSize.value_or( std::int32_t( item->preview->size() ) ) };
    return GetHost().Start(
        __func__, [&] { return record; }, file );
}

std::int32_t ISteamRemoteStorage::UGCRead(
    FileHandle file, void* buffer, std::int32_t size, std::uint32_t offset, int )
{
    const WorkshopItem* item = FindItem( file );
    if ( !item || !item->preview || size <= 0 || offset > item->preview->size() )
        return 0;
    return std::int32_t( item->preview->copy( static_cast<char*>( buffer ), std::size_t( size ), offset ) );
}

} // namespace Steam
