#pragma once

#include <platform/steam/Callback.h>
#include <platform/steam/Inventory.h>

#include <vorl/user/PlatformInventory.h>

namespace Vorl
{

/// Mirrors the inventory of Steam's account.
class PlatformInventorySteam final : public PlatformInventory
{
public:
    void DownloadAllItems() override;

private:
    void OnFullUpdate( const Steam::SteamInventoryFullUpdate_t& record );
    void OnResultReady( const Steam::SteamInventoryResultReady_t& record );
    void ApplyChanges( Steam::InventoryResult result );

    /// Its items are applied already when it is announced as ready.
    Steam::InventoryResult m_lastFullUpdate = Steam::cNoInventoryResult;

    Steam::CCallback<PlatformInventorySteam, Steam::SteamInventoryResultReady_t> m_resultReady{
        this, &PlatformInventorySteam::OnResultReady };
    Steam::CCallback<PlatformInventorySteam, Steam::SteamInventoryFullUpdate_t> m_fullUpdate{
        this, &PlatformInventorySteam::OnFullUpdate };
};

} // namespace Vorl
