#include <vorl/entity/ComponentIdRegistry.h>

namespace Vorl
{

int Detail::NextComponentTypeIndex()
{
    static std::atomic<int> next = 0;
    return next++;
}

ComponentIdRegistry::ComponentIdRegistry()
{
    for ( std::atomic<std::int16_t>& id : m_idOfTypeIndex )
        id.store( cInvalidId, std::memory_order_relaxed );
}

ComponentIdRegistry::ComponentIdRegistry( const ComponentIdRegistry& other )
    : ComponentIdRegistry()
{
    const std::lock_guard lock( other.m_mutex );
    m_componentIdMap = other.m_componentIdMap;
}

int ComponentIdRegistry::GetOrAssignId( TypeHash typeHash )
{
    const std::lock_guard lock( m_mutex );
    return m_componentIdMap.try_emplace( typeHash, int( m_componentIdMap.size() ) ).first->second;
}

int ComponentIdRegistry::AssignToIndex( int index, TypeHash typeHash )
{
    const int id = GetOrAssignId( typeHash );
    if ( index < cTableSize )
        m_idOfTypeIndex[index].store( std::int16_t( id ), std::memory_order_relaxed );
    return id;
}

TypeHash ComponentIdRegistry::GetTypeHash( int id ) const
{
    const std::lock_guard lock( m_mutex );
    for ( const auto& [typeHash, itsId] : m_componentIdMap )
        if ( itsId == id )
            return typeHash;
    return TypeHash::None;
}

} // namespace Vorl
