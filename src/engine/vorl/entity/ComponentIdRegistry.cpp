#include <vorl/entity/ComponentIdRegistry.h>

#include <algorithm>

#include <boost/core/demangle.hpp>

#include <vorl/base/StringFormat.h>
#include <vorl/entity/NameClash.h>
#include <vorl/reflection/TypeRegistry.h>

namespace Vorl
{

/// Gives a type its place in the tables, unless it has one. Those that find no room keep 0.
static int PlaceType( std::atomic<int>& index, int tableSize )
{
    static constinit std::mutex mutex;
    static constinit int last = 0;
    const std::lock_guard lock( mutex );
    if ( index == 0 && last + 1 < tableSize )
        index = ++last;
    return index;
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
    m_entries = other.m_entries;
}

int ComponentIdRegistry::GetOrAssignId( TypeHash typeHash )
{
    const std::lock_guard lock( m_mutex );
    return FindOrAdd( typeHash );
}

int ComponentIdRegistry::FindOrAdd( TypeHash typeHash )
{
    const int id = int( std::ranges::find( m_entries, typeHash, &Entry::typeHash ) - m_entries.begin() );
    if ( id == int( m_entries.size() ) )
        m_entries.push_back( { typeHash, nullptr } );
    return id;
}

int ComponentIdRegistry::AssignToType(
    std::atomic<int>& index, TypeHash typeHash, const std::type_info& type )
{
    std::unique_lock lock( m_mutex );
    const std::type_info* namesake = nullptr;
    const auto isIt = [&]( const Entry& entry ) { return entry.type && *entry.type == type; };
    int id = int( std::ranges::find_if( m_entries, isIt ) - m_entries.begin() );
    if ( id == int( m_entries.size() ) )
    {
        const int idOfName = FindOrAdd( typeHash );
        namesake = m_entries[idOfName].type;
        if ( namesake )
            m_entries.push_back( { TypeHash::None, &type } );
        else
            m_entries[id = idOfName].type = &type;
    }
    lock.unlock();

    if ( namesake )
        ReportNameClash( "components", *namesake, type );
    if ( const int place = PlaceType( index, cTableSize ) )
        m_idOfTypeIndex[place].store( std::int16_t( id ), std::memory_order_relaxed );
    return id;
}

TypeHash ComponentIdRegistry::GetTypeHash( int id ) const
{
    const std::lock_guard lock( m_mutex );
    return std::size_t( id ) < m_entries.size() ? m_entries[id].typeHash : TypeHash::None;
}

UtfString ComponentIdRegistry::GetTypeName( int id ) const
{
    const std::lock_guard lock( m_mutex );
    const Entry entry = std::size_t( id ) < m_entries.size() ? m_entries[id] : Entry();
    if ( entry.type )
        return boost::core::demangle( entry.type->name() ).c_str();
    const Type* const type = GetTypeRegistry().FindType( entry.typeHash );
    return type ? type->GetName() : StringFormat( "component %d", id );
}

} // namespace Vorl
