#include <vorl/identity/NameIdTable.h>

#include <vorl/serialization/TextForms.h>

namespace Vorl
{

NameIdTable::NameIdTable( int firstId, int endId )
    : m_firstId( firstId )
    , m_endId( endId )
    , m_slots( std::make_unique<Slot[]>( endId ) )
{
}

NameIdTable::NameIdTable( const NameIdTable& other )
    : NameIdTable( other.m_firstId, other.m_endId )
{
    for ( int id = m_firstId; id < m_endId; ++id )
        if ( const UtfString* name = other.FindName( id ) )
            Take( id, *name );
}

NameIdTable& NameIdTable::operator=( const NameIdTable& other )
{
    m_slots = NameIdTable( other ).m_slots;
    m_firstId = other.m_firstId;
    m_endId = other.m_endId;
    return *this;
}

Optional<int> NameIdTable::GetOrAddId( UtfStringView name )
{
    const std::lock_guard lock( m_adding );
    if ( const Optional<int> known = FindId( name ) )
        return known;
    for ( int id = m_firstId; id < m_endId; ++id )
        if ( Take( id, name ) )
            return id;
    return std::nullopt;
}

bool NameIdTable::Add( int id, UtfStringView name )
{
    const std::lock_guard lock( m_adding );
    if ( const Optional<int> known = FindId( name ) )
        return known == id;
    return id >= m_firstId && id < m_endId && Take( id, name );
}

bool NameIdTable::Take( int id, UtfStringView name )
{
    Slot& slot = m_slots[id];
    if ( slot.isTaken )
        return false;
    slot.hash = name;
    slot.name = name;
    slot.isTaken = true;
    return true;
}

Optional<int> NameIdTable::FindId( StringHash name ) const
{
    for ( int id = m_firstId; id < m_endId; ++id )
        if ( m_slots[id].isTaken && m_slots[id].hash == name )
            return id;
    return std::nullopt;
}

const UtfString* NameIdTable::FindName( std::int64_t id ) const
{
    return id >= m_firstId && id < m_endId && m_slots[id].isTaken ? &m_slots[id].name : nullptr;
}

void NameIdTable::GetNames( Vector<UtfString>& names ) const
{
    for ( int id = m_firstId; id < m_endId; ++id )
        if ( const UtfString* name = FindName( id ) )
            names.push_back( *name );
}

UtfString NameIdTable::ToText( std::uint64_t mask ) const
{
    return MaskToText( mask,
        [this]( int id )
        {
            const UtfString* const name = FindName( id );
            return name ? UtfStringView( *name ) : UtfStringView();
        } );
}

} // namespace Vorl
