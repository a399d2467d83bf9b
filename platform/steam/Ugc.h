#pragma once

#include <string>

#include <platform/steam/Types.h>

/// The workshop: what players have made, and the pictures that show it.
namespace Steam
{

using PublishedFileId_t = std::uint64_t;
using FileHandle = std::uint64_t;

/// Whoever creates a query releases it; 0 is none.
using QueryHandle = std::uint64_t;

struct ItemDetails
{
    PublishedFileId_t id = 0;
    Result result = Result::None;
    std::string title;
    std::string description;
    SteamId owner = 0;
    float score = 0;
    std::uint32_t timeCreated = 0;
    std::uint32_t timeUpdated = 0;
    std::int32_t fileSize = 0;
    FileHandle preview = 0;
};

struct RemoteStorageDownloadUGCResult_t
{
    static constexpr int cId = 1317;

    Result result = Result::None;
    FileHandle file = 0;
    AppId appId = 0;
    std::int32_t size = 0;
};

struct SteamUGCQueryCompleted_t
{
    static constexpr int cId = 3401;

    QueryHandle query = 0;
    Result result = Result::None;
    std::uint32_t returned = 0;
    std::uint32_t matching = 0;
};

struct SteamUGCRequestUGCDetailsResult_t
{
    static constexpr int cId = 3402;

    ItemDetails details;
};

struct CreateItemResult_t
{
    static constexpr int cId = 3403;

    Result result = Result::None;
    PublishedFileId_t id = 0;
    bool needsLegalAgreement = false;
};

struct ItemInstalled_t
{
    static constexpr int cId = 3405;

    AppId appId = 0;
    PublishedFileId_t id = 0;
};

struct SetUserItemVoteResult_t
{
    static constexpr int cId = 3408;

    PublishedFileId_t id = 0;
    Result result = Result::None;
    bool up = false;
};

struct GetUserItemVoteResult_t
{
    static constexpr int cId = 3409;

    PublishedFileId_t id = 0;
    Result result = Result::None;
    bool up = false;
    bool down = false;
    bool skipped = false;
};

// The bits of an item's state.
inline constexpr std::uint32_t cItemSubscribed = 1;
inline constexpr std::uint32_t cItemInstalled = 4;
inline constexpr std::uint32_t cItemNeedsUpdate = 8;
inline constexpr std::uint32_t cItemDownloading = 16;

// The order of a search; any other number gives the order of the ids.
inline constexpr std::uint32_t cQueryBestFirst = 0;
inline constexpr std::uint32_t cQueryNewestFirst = 1;

inline constexpr int cCommunityFileType = 0;
inline constexpr int cMatchAllItems = -1;
inline constexpr int cStatisticUniqueSubscriptions = 3;
inline constexpr int cReadUntilFinished = 0;
inline constexpr std::uint32_t cResultsPerPage = 50;

struct ISteamUGC
{
    CallHandle CreateItem( AppId appId, int fileType );
    CallHandle RequestUGCDetails( PublishedFileId_t id, std::uint32_t maximumAge );
    CallHandle SetUserItemVote( PublishedFileId_t id, bool up );
    CallHandle GetUserItemVote( PublishedFileId_t id );

    /// Pages count from 1.
    QueryHandle CreateQueryAllUGCRequest(
        std::uint32_t queryType, int matching, AppId creator, AppId consumer, std::uint32_t page );
    QueryHandle CreateQueryUGCDetailsRequest( const PublishedFileId_t* ids, std::uint32_t count );

    /// An empty tag asks for nothing.
    bool AddRequiredTag( QueryHandle query, const char* tag );
    CallHandle SendQueryUGCRequest( QueryHandle query );
    bool GetQueryUGCResult( QueryHandle query, std::uint32_t index, ItemDetails* details );
    bool GetQueryUGCStatistic( QueryHandle query, std::uint32_t index, int statistic, std::uint64_t* value );
    bool ReleaseQueryUGCRequest( QueryHandle query );

    /// An item that is not installed yet is downloaded; an ItemInstalled_t tells of the end.
    CallHandle SubscribeItem( PublishedFileId_t id );
    CallHandle UnsubscribeItem( PublishedFileId_t id );
    std::uint32_t GetNumSubscribedItems();
    std::uint32_t GetSubscribedItems( PublishedFileId_t* ids, std::uint32_t capacity );
    std::uint32_t GetItemState( PublishedFileId_t id );
    bool GetItemInstallInfo( PublishedFileId_t id, std::uint64_t* sizeOnDisk, char* folder,
        std::uint32_t folderCapacity, std::uint32_t* timeStamp );
    bool GetItemDownloadInfo( PublishedFileId_t id, std::uint64_t* downloaded, std::uint64_t* total );
    bool DownloadItem( PublishedFileId_t id, bool highPriority );
};

struct ISteamRemoteStorage
{
    CallHandle UGCDownload( FileHandle file, std::uint32_t priority );

    /// Answers how many bytes it read.
    std::int32_t UGCRead(
        FileHandle file, void* buffer, std::int32_t size, std::uint32_t offset, int action );
};

ISteamUGC* SteamUGC();
ISteamRemoteStorage* SteamRemoteStorage();

} // namespace Steam
