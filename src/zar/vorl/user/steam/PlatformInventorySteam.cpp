#include <vorl/user/steam/PlatformInventorySteam.h>

#include <platform/steam/Client.h>

#include <vorl/base/Vector.h>
#include <vorl/base/OutsideText.h>

namespace Vorl
{

using namespace Steam;

static bool ReadItems( InventoryResult result, Vector<InventoryItem>& items )
{
    std::uint32_t count = 0;
    if ( !SteamInventory()->GetResultItems( result, nullptr, &count ) )
        return false;
    items.resize( count );
    return SteamInventory()->GetResultItems( result, items.data(), &count );
}

void PlatformInventorySteam::DownloadAllItems()
{
    if ( !SteamInventory()->GetAllItems( nullptr ) )
        LogInfo( "InventorySteam::DownloadAllItems() - SteamInventory()->GetAllItems failed!!!" );
}

void PlatformInventorySteam::OnFullUpdate( const SteamInventoryFullUpdate_t& record )
{
    m_lastFullUpdate = record.handle;
    Vector<InventoryItem> items;
    if ( !ReadItems( record.handle, items ) )
        return;
    m_items.clear();
    for ( const InventoryItem& item : items )
        AddItem( item.id, item.definition, item.quantity );
}

void PlatformInventorySteam::OnResultReady( const SteamInventoryResultReady_t& record )
{
    if ( record.handle == m_lastFullUpdate )
        m_lastFullUpdate = cNoInventoryResult;
    else if ( record.result == Steam::Result::Ok &&
              SteamInventory()->CheckResultSteamID( record.handle, SteamUser()->GetSteamID() ) )
        ApplyChanges( record.handle );
    SteamInventory()->DestroyResult( record.handle );
}

void PlatformInventorySteam::ApplyChanges( InventoryResult result )
{
    Vector<InventoryItem> items;
    if ( !ReadItems( result, items ) )
        return;
    for ( const InventoryItem& item : items )
        if ( item.flags & ( InventoryItem::cRemoved | InventoryItem::cConsumed ) )
            RemoveItem( item.id );
        else
        {
            m_items.erase( item.id ); // its quantity may have changed
            AddItem( item.id, item.definition, item.quantity );
        }
}

} // namespace Vorl
