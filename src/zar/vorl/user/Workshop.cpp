#include <vorl/user/Workshop.h>

namespace Vorl
{

WorkshopItemDescription* Workshop::FindSubscribedItem( std::uint64_t id ) const
{
    const auto found = m_subscribedItems.find( id );
    return found != m_subscribedItems.end() ? found->second.get() : nullptr;
}

void Workshop::ClearSearchResults()
{
    m_searchOrder.clear();
    m_searchResults.clear();
}

bool Workshop::InsertSubscribedItem( UniquePtr<WorkshopItemDescription>&& description )
{
    const std::uint64_t id = description->GetId();
    return m_subscribedItems.try_emplace( id, std::move( description ) ).second;
}

bool Workshop::InsertSearchResult( UniquePtr<WorkshopItemDescription>&& description )
{
    const std::uint64_t id = description->GetId();
    const auto [entry, isNew] = m_searchResults.try_emplace( id, std::move( description ) );
    if ( isNew )
        m_searchOrder.push_back( entry->second.get() );
    return isNew;
}

} // namespace Vorl
