#pragma once

#include <cstdint>

#include <vorl/base/Map.h>
#include <vorl/user/UserService.h>

namespace Vorl
{

struct PlatformInventoryItem
{
    std::uint64_t itemId = 0;
    std::int32_t definition = 0;
    std::int32_t quantity = 0;

    bool operator==( const PlatformInventoryItem& ) const = default;
};

/// The items that the user has bought or been granted on the platform. They arrive some frames after
/// DownloadAllItems, and changes arrive by themselves.
class PlatformInventory : public UserService
{
public:
    using Items = Map<std::uint64_t, PlatformInventoryItem>;

    virtual void DownloadAllItems() = 0;

    const Items& GetItems() const { return m_items; }

    /// An item that is there already stays as it is.
    void AddItem( std::uint64_t itemId, std::int32_t definition, std::int32_t quantity );
    void RemoveItem( std::uint64_t itemId );

protected:
    Items m_items;
};

class PlatformInventoryDummy final : public PlatformInventory
{
public:
    void DownloadAllItems() override {}
};

} // namespace Vorl
