#pragma once

#include <functional>

#include <vorl/base/Map.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/user/UserService.h>
#include <vorl/user/WorkshopItemDescription.h>

namespace Vorl
{

// For the game: what can be wrong with an item that is to be published.
inline constexpr char WS_ERROR_ITEM_TITLE[] = "WS_ERROR_ITEM_TITLE";
inline constexpr char WS_ERROR_ITEM_DESCRIPTION[] = "WS_ERROR_ITEM_DESCRIPTION";
inline constexpr char WS_ERROR_CONTENT_PATH[] = "WS_ERROR_CONTENT_PATH";
inline constexpr char WS_ERROR_ITEM_IMAGE_PATH[] = "WS_ERROR_ITEM_IMAGE_PATH";

/// Finds and fetches what players have made. The game is told an item's folder; what lies in it is left alone.
///
///     workshop.SearchItems( "maps", 0, [&] { Show( workshop.GetSearchResults() ); } );
///
/// A callback replaces the last one of its kind, and may itself ask for the next thing.
class Workshop : public UserService
{
public:
    using Items = Map<std::uint64_t, UniquePtr<WorkshopItemDescription>>;

    /// The result is the platform's, 1 for success; the id is 0 otherwise.
    using CreateCallback =
        std::function<void( std::int32_t result, std::uint64_t id, bool needsLegalAgreement )>;
    using InstalledCallback = std::function<void( const UtfString& folder )>;
    using SearchCallback = std::function<void()>;
    using DownloadCallback = std::function<void( std::uint64_t id )>;

    virtual void CreateItem( CreateCallback callback ) = 0;

    /// The callback hears of each subscribed item that is installed, now or later, once.
    virtual void LoadSubscribedItems( InstalledCallback callback ) = 0;
    virtual void AddSubscribedItem( std::uint64_t id ) = 0;

    /// Looks for items with a tag, in an order of the platform's. One search runs at a time; it ends when its
    /// results are complete or it has failed.
    virtual void SearchItems( const UtfString& text, std::uint32_t queryType, SearchCallback callback ) = 0;

    /// Subscribes to an item. The callback hears of every installation from then on.
    virtual void DownloadItem( std::uint64_t id, DownloadCallback callback ) = 0;

    /// False when the item is not being downloaded.
    virtual bool GetDownloadProgress( std::uint64_t id, std::uint64_t& downloaded, std::uint64_t& total ) = 0;
    virtual void UnsubscribeItem( std::uint64_t id ) = 0;
    virtual void VoteItem( std::uint64_t id, bool up ) = 0;

    const Items& GetSubscribedItems() const { return m_subscribedItems; }

    /// Null when there is none.
    WorkshopItemDescription* FindSubscribedItem( std::uint64_t id ) const;

    /// In the platform's order; they live until the next search.
    const Vector<WorkshopItemDescription*>& GetSearchResults() const { return m_searchOrder; }

    void ClearSearchResults();

    // False when the id is there already; the description then stays the caller's.
    virtual bool InsertSubscribedItem( UniquePtr<WorkshopItemDescription>&& description );
    virtual bool InsertSearchResult( UniquePtr<WorkshopItemDescription>&& description );

protected:
    Items m_subscribedItems;

private:
    Items m_searchResults;
    Vector<WorkshopItemDescription*> m_searchOrder;
};

/// Calls no callback.
class WorkshopDummy final : public Workshop
{
public:
    void CreateItem( CreateCallback ) override {}

    void LoadSubscribedItems( InstalledCallback ) override {}

    void AddSubscribedItem( std::uint64_t ) override {}

    void SearchItems( const UtfString&, std::uint32_t, SearchCallback ) override {}

    void DownloadItem( std::uint64_t, DownloadCallback ) override {}

    bool GetDownloadProgress( std::uint64_t, std::uint64_t&, std::uint64_t& ) override { return false; }

    void UnsubscribeItem( std::uint64_t ) override {}

    void VoteItem( std::uint64_t, bool ) override {}
};

} // namespace Vorl
