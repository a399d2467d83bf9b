#include <vorl/user/PlatformInventory.h>

#include <vorl/base/OutsideText.h>

namespace Vorl
{

void PlatformInventory::AddItem( std::uint64_t itemId, std::int32_t definition, std::int32_t quantity )
{
    if ( !m_items.try_emplace( itemId, PlatformInventoryItem{ itemId, definition, quantity } ).second )
        LogInfo( Message( "PlatformInventory::AddItem - item : ", itemId, " already exist." ) );
}

void PlatformInventory::RemoveItem( std::uint64_t itemId )
{
    if ( !m_items.erase( itemId ) )
        LogInfo( Message( "PlatformInventory::RemoveItem - item : ", itemId, " does not exist." ) );
}

} // namespace Vorl
