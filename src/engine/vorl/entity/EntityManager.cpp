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
    {
        GrowTo( index );
        m_generations.push_back( 0 );
    }
    else if ( const auto free = std::find( m_freeIndices.rbegin(), m_freeIndices.rend(), index );
              free != m_freeIndices.rend() )
        m_freeIndices.erase( free.base() - 1 );
    else
    {
        Assert( Message(
            "ERROR: trying to create entity with id: `", id.GetId(), "` but it is already in world!" ) );
        ++m_generations[index]; // whoever was there is dead
    }
    SkipTo( index, std::exchange( m_generations[index], std::uint8_t( id.GetGeneration() ) ) );
    return id;
}

void EntityManager::PrepareToCreate( const Vector<Entity>& ids )
{
    // The search begins at the back, where the first of them comes to stand last.
    Vector<bool> isFree = MarkFreeIndices();
    Vector<std::uint32_t> found;
    for ( const Entity id : ids )
        if ( id.GetIndex() < isFree.size() && std::exchange( isFree[id.GetIndex()], false ) )
            found.push_back( id.GetIndex() );
    const auto isFound = [&]( std::uint32_t index ) { return !isFree[index]; };
    m_freeIndices.erase(
        std::remove_if( m_freeIndices.begin(), m_freeIndices.end(), isFound ), m_freeIndices.end() );
    m_freeIndices.insert( m_freeIndices.end(), found.rbegin(), found.rend() );
}

void EntityManager::AvoidDeadHandles( const EntityManager& other )
{
    GrowTo( other.GetIndexCount() );
    const Vector<bool> isFree = MarkFreeIndices();
    for ( std::uint32_t index = 0; index < other.GetIndexCount(); ++index )
        if ( isFree[index] )
            m_generations[index] = std::max( m_generations[index], other.m_generations[index] );
        else
            SkipTo( index, other.m_generations[index] );
}

void EntityManager::SkipTo( std::uint32_t index, std::uint8_t generation )
{
    if ( generation <= m_generations[index] )
        return;
    if ( index >= m_unusedGenerations.size() )
        m_unusedGenerations.resize( index + 1 );
    m_unusedGenerations[index] = std::max( m_unusedGenerations[index], generation );
}

void EntityManager::DestroyEntity( Entity ent )
{
    if ( !IsAlive( ent ) )
        return;
    const std::uint32_t index = ent.GetIndex();
    std::uint8_t& generation = m_generations[index];
    ++generation;
    if ( index < m_unusedGenerations.size() )
        generation = std::max( generation, std::exchange( m_unusedGenerations[index], 0 ) );
    m_freeIndices.push_back( index );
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

Vector<Entity> EntityManager::GetLiveHandles() const
{
    const Vector<bool> isFree = MarkFreeIndices();
    Vector<Entity> handles;
    for ( std::uint32_t index = 0; index < m_generations.size(); ++index )
        if ( !isFree[index] )
            handles.push_back( Entity( index, m_generations[index] ) );
    return handles;
}

bool EntityManager::IsConsistent() const
{
    const auto isIssued = [&]( std::uint32_t index ) { return index < m_generations.size(); };
    return m_generations.size() <= Entity::cMaxCount && std::ranges::all_of( m_freeIndices, isIssued ) &&
           std::ranges::count( MarkFreeIndices(), true ) == std::ssize( m_freeIndices );
}

void EntityManager::GrowTo( std::size_t indexCount )
{
    while ( m_generations.size() < indexCount )
    {
        m_freeIndices.push_back( std::uint32_t( m_generations.size() ) );
        m_generations.push_back( 0 );
    }
}

Vector<bool> EntityManager::MarkFreeIndices() const
{
    Vector<bool> isFree( m_generations.size() );
    for ( const std::uint32_t index : m_freeIndices )
        isFree[index] = true;
    return isFree;
}

} // namespace Vorl
