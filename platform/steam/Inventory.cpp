#include <platform/steam/Inventory.h>

#include <algorithm>

#include <platform/steam/Host.h>

namespace Steam
{
namespace
{

InventoryResult AddResult( std::vector<InventoryItem> items )
{
    const auto handle = InventoryResult( NewHandle() );
    GetHost().inventoryResults[handle] = { GetHost().localUser, std::move( items ) };
    return handle;
}

} // namespace

InventoryResult Host::ChangeItem( InventoryItem item )
{
    if ( item.flags & ( InventoryItem::cRemoved | InventoryItem::cConsumed ) )
        inventory.erase( item.id );
    else
        inventory[item.id] = item;
    const InventoryResult handle = AddResult( { item } );
    Notify( __func__, SteamInventoryResultReady_t{ handle, ResultOf( __func__ ) } );
    return handle;
}

bool ISteamInventory::GetAllItems( InventoryResult* handle )
{
    Host& host = GetHost();
    if ( !host.Accepts( __func__ ) )
        return false;
    std::vector<InventoryItem> items;
    for ( const auto& [id, item] : host.inventory )
        items.push_back( item );
    const SteamInventoryResultReady_t ready{ AddResult( std::move( items ) ), host.ResultOf( __func__ ) };
    if ( ready.result == Result::Ok )
        host.Notify( __func__, SteamInventoryFullUpdate_t{ ready.handle } );
    host.Notify( __func__, ready );
    if ( handle )
        *handle = ready.handle;
    return true;
}

bool ISteamInventory::GetResultItems( InventoryResult handle, InventoryItem* items, std::uint32_t* count )
{
    Host& host = GetHost();
    const auto found = host.inventoryResults.find( handle );
    if ( !host.Accepts( __func__ ) || found == host.inventoryResults.end() )
        return false;
    const std::vector<InventoryItem>& listed = found->second.items;
    if ( items && *count < listed.size() )
        return false;
    if ( items )
        std::ranges::copy( listed, items );
    *count = std::uint32_t( listed.size() );
    return true;
}

bool ISteamInventory::CheckResultSteamID( InventoryResult handle, SteamId user )
{
    const auto found = GetHost().inventoryResults.find( handle );
    return found != GetHost().inventoryResults.end() && found->second.owner == user;
}

void ISteamInventory::DestroyResult( InventoryResult handle )
{
    GetHost().inventoryResults.erase( handle );
}

} // namespace Steam
