#pragma once

#include <functional>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include <platform/steam/Client.h>
#include <platform/steam/Inventory.h>
#include <platform/steam/Ugc.h>
#include <platform/steam/UserStats.h>

namespace Steam
{

/// A number that nothing else has had.
std::uint64_t NewHandle();

struct Person
{
    std::string name;
    bool isFriend = false;
    bool nameIsLate = false; ///< not known until RequestUserInformation has been answered
};

struct Achievement
{
    bool achieved = false;
    std::uint32_t current = 0;
    std::uint32_t maximum = 0;
};

struct Score
{
    SteamId user = 0;
    std::int32_t value = 0;
    std::vector<std::int32_t> details = {};
};

struct RankedScore
{
    Score score;
    int rank = 0;
};

struct Board
{
    BoardOrder order = BoardOrder::Descending;
    std::vector<Score> scores; ///< the best first
    BoardHandle handle = NewHandle();

    /// Keeps the better of a user's scores; of equal ones the earlier ranks first.
    void Enter( Score score );
};

struct ListedItems
{
    SteamId owner = 0;
    std::vector<InventoryItem> items;
};

enum class Vote
{
    None,
    Up,
    Down,
    Skipped
};

struct WorkshopItem
{
    ItemDetails details; ///< its id, result and preview are filled in when it is asked for
    std::set<std::string> tags;
    std::optional<std::string> preview;
    std::optional<std::int32_t> statedPreviewSize; ///< where it is not the true one
    Vote vote = Vote::None;
    std::uint64_t subscribers = 0; ///< who ever subscribed
    std::uint32_t state = 0;
    std::uint64_t bytesDownloaded = 0; ///< while a download is under way
    std::string folder;

    // As those of the host, for the calls about this item alone.
    std::set<std::string> refused;
    std::set<std::string> failed;
};

struct Query
{
    std::uint32_t type = 0;
    std::uint32_t page = 0; ///< 0 for one that names its items
    std::set<std::string> tags;
    std::vector<PublishedFileId_t> results;
};

/// A record on its way to the program.
struct Answer
{
    std::string cause;   ///< the name of the call
    CallHandle call = 0; ///< 0 for a notification
    int callbackId = 0;
    std::shared_ptr<const void> record;
    bool ioFailure = false;
    std::function<void()> before = {}; ///< what changes as it arrives
    std::function<void()> after = {};
};

/// The platform behind the calls. Tests set and read its members:
///
///     Host& host = GetHost();
///     host.Reset();
///     host.boards["laps"].Enter( { 7, 1200 } );
///     host.failed = { "DownloadLeaderboardEntries" };
///     ...
///     EXPECT_TRUE( host.queries.empty() );
struct Host
{
    /// Forgets everything, the answers under way included. The program's bindings stay.
    void Reset();

    /// Grants an item, changes it, or takes it away as its flags say; the program gets a result for it.
    InventoryResult ChangeItem( InventoryItem item );

    // Calls by their names.
    std::set<std::string> refused; ///< they answer false, or no handle
    std::set<std::string> failed;  ///< their answers tell of a failure, and they have no effect
    std::set<std::string> held;    ///< their answers wait; "DownloadItem" holds installations

    bool running = true;
    AppId appId = 1000;
    SteamId localUser = 1;
    std::map<SteamId, Person> people{ { localUser, { "Player" } } };
    std::map<std::string, std::string> presence;
    bool overlayEnabled = true;
    std::vector<std::string> overlayPages;

    bool statsReceived = false;
    std::map<std::string, Achievement> achievements; ///< every name but the empty one is an achievement
    std::map<std::string, Board> boards;
    std::map<RowsHandle, std::vector<RankedScore>> downloadedRows;

    std::map<std::uint64_t, InventoryItem> inventory;
    std::map<InventoryResult, ListedItems> inventoryResults; ///< those that nobody has destroyed

    std::map<PublishedFileId_t, WorkshopItem> items;
    std::map<QueryHandle, Query> queries; ///< those that nobody has released
    Result creationResult = Result::Ok;
    bool needsLegalAgreement = false;

    std::list<Answer> answers;

    /// Sends a notification with the next SteamAPI_RunCallbacks.
    template<class Record>
    Answer& Notify( const char* cause, Record record )
    {
        return answers.emplace_back(
            Answer{ cause, 0, Record::cId, std::make_shared<Record>( std::move( record ) ) } );
    }

    /// Starts a call unless it is refused. Unless it fails, `work` does it and gives its record.
    template<class Work>
    CallHandle Start( const char* call, Work work, PublishedFileId_t item = 0 )
    {
        if ( !Accepts( call, item ) )
            return 0;
        const bool ioFailure = ResultOf( call, item ) != Result::Ok;
        Answer& answer = Notify( call, ioFailure ? decltype( work() ){} : work() );
        answer.ioFailure = ioFailure;
        return answer.call = NewHandle();
    }

    bool Accepts( const char* call, PublishedFileId_t item = 0 ) const;
    Result ResultOf( const char* call, PublishedFileId_t item = 0 ) const;
};

Host& GetHost();

} // namespace Steam
