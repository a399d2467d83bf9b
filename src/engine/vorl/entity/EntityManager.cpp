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
    else if ( const auto free = std::find( m_freeIndices.rbegin(), m_freeIndices.rend(), index );
              free != m_freeIndices.rend() )
        m_freeIndices.erase( free.base() - 1 );
    else
        Assert( Message(
            "ERROR: trying to create entity with id: `", id.GetId(), "` but it is already in world!" ) );
    m_generations[index] = std::uint8_t( id.GetGeneration() );
    return id;
}

void EntityManager::PrepareToCreate( const Vector<Entity>& ids )
{
    // The search begins at the back, where the first of them comes to stand last.
    Vector<bool> isFree( m_generations.size() );
    for ( const std::uint32_t index : m_freeIndices )
        isFree[index] = true;
    Vector<std::uint32_t> found;
    for ( const Entity id : ids )
        if ( id.GetIndex() < isFree.size() && std::exchange( isFree[id.GetIndex()], false ) )
            found.push_back( id.GetIndex() );
    const auto isFound = [&]( std::uint32_t index ) { return !isFree[index]; };
    m_freeIndices.erase(
        std::remove_if( m_freeIndices.begin(), m_freeIndices.end(), isFound ), m_freeIndices.end() );
    m_freeIndices.insert( m_freeIndices.end(), found.rbegin(), found.rend() );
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
