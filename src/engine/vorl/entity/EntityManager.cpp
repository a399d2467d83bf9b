#include <vorl/entity/EntityManager.h>

#include <algorithm>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

Entity EntityManager::CreateEntity()
{
    constexpr std::size_t cReserve = 1024;
    std::uint32_t index = std::uint32_t( m_generations.size() );
    if ( m_freeIndices.size() > cReserve )
    {
        index = m_freeIndices.front();
        m_freeIndices.pop_front();
    }
    else if ( index < Entity::cMaxCount )
        m_generations.push_back( 0 );
    else
    {
        Assert( "ERROR: entity index overflow!" );
        return {};
    }
    return Entity( index, m_generations[index] );
}

Entity EntityManager::CreateEntityWithId( Entity id )
{
    const std::uint32_t index = id.GetIndex();
    if ( index >= m_generations.size() )
        m_generations.resize( index + 1 );
    else if ( const auto free = std::find( m_freeIndices.begin(), m_freeIndices.end(), index );
              free != m_freeIndices.end() )
        m_freeIndices.erase( free );
    else
        Assert( Message(
            "ERROR: trying to create entity with id: `", id.GetId(), "` but it is already in world!" ) );
    m_generations[index] = std::uint8_t( id.GetGeneration() );
    return id;
}

void EntityManager::DestroyEntity( Entity ent )
{
    if ( !IsAlive( ent ) )
        return;
    ++m_generations[ent.GetIndex()];
    m_freeIndices.push_back( ent.GetIndex() );
}

bool EntityManager::IsAlive( Entity ent ) const
{
    return ent.IsValid() && ent.GetIndex() < m_generations.size() &&
           m_generations[ent.GetIndex()] == std::uint8_t( ent.GetGeneration() );
}

std::uint8_t EntityManager::GetGeneration( std::uint32_t idx ) const
{
    VORL_ASSERT( m_generations.size() > idx );
    return idx < m_generations.size() ? m_generations[idx] : 0;
}

} // namespace Vorl
