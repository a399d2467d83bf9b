#pragma once

#include <platform/steam/Types.h>

/// The items that the user owns. Lists and changes arrive as results, which their receiver destroys.
namespace Steam
{

using InventoryResult = std::int32_t;
inline constexpr InventoryResult cNoInventoryResult = -1;

struct SteamInventoryResultReady_t
{
    static constexpr int cId = 4700;

    InventoryResult handle = cNoInventoryResult;
    Result result = Result::None;
};

/// Comes before the SteamInventoryResultReady_t of a result that lists everything.
struct SteamInventoryFullUpdate_t
{
    static constexpr int cId = 4701;

    InventoryResult handle = cNoInventoryResult;
};

struct InventoryItem
{
    static constexpr std::uint16_t cRemoved = 0x100;
    static constexpr std::uint16_t cConsumed = 0x200;

    std::uint64_t id = 0;
    std::int32_t definition = 0;
    std::uint16_t quantity = 0;
    std::uint16_t flags = 0;
};

struct ISteamInventory
{
    bool GetAllItems( InventoryResult* handle );

    /// Without an array it answers the count; with one, `count` says how many fit.
    bool GetResultItems( InventoryResult handle, InventoryItem* items, std::uint32_t* count );
    bool CheckResultSteamID( InventoryResult handle, SteamId user );
    void DestroyResult( InventoryResult handle );
};

ISteamInventory* SteamInventory();

} // namespace Steam
