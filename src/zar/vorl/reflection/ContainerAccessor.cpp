#include <vorl/reflection/ContainerAccessor.h>

#include <stdexcept>

#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Report.h>

namespace Vorl
{

ContainerAccessor::ContainerAccessor( const Type& container )
    : m_type( container )
    , m_facts( *container.GetFacts().container )
{
    for ( const TypeFacts* valueType : m_facts.valueTypes )
        m_valueTypes.push_back( &container.GetRegistry().EditType( *valueType, container.GetPlace() ) );
}

void* ContainerAccessor::GetElement( void* container, int index ) const
{
    if ( !CheckIndex( container, index ) )
        throw std::out_of_range( "vector::at out of range" );
    void* found = nullptr;
    m_facts.visit( container, [&]( void* element ) { found = index-- == 0 ? element : found; } );
    return found;
}

void ContainerAccessor::ForEachElement( void* container, const ElementVisitor& visitor ) const
{
    if ( GetSize( container ) )
        m_facts.visit( container, visitor );
}

void* ContainerAccessor::AddElement( void* container, const Type* valueType ) const
{
    return m_facts.add( container, FindValueType( valueType, m_facts.texts->addedType ) );
}

void ContainerAccessor::InsertElement( void* container, void* element, const Type* valueType ) const
{
    if ( !m_facts.insert )
        return;
    FindValueType( valueType, m_facts.texts->insertedType );
    m_facts.insert( container, element );
}

void ContainerAccessor::DropElement( void* container, void* element ) const
{
    if ( !m_facts.insert )
        return RemoveElement( container, GetSize( container ) - 1 );
    const ReflectedPtr other = CreateObject( m_type );
    m_facts.insert( other.get(), element );
}

void ContainerAccessor::RemoveElement( void* container, int index ) const
{
    if ( !CheckIndex( container, index ) )
        return;
    if ( m_facts.remove )
        return m_facts.remove( container, index );
    const ReflectedPtr former = CreateObject( m_type );
    MoveInto( former.get(), m_type, container );
    Clear( container );
    ForEachElement( former.get(),
        [&]( void* element )
        {
            if ( index-- == 0 )
                return;
            void* const added = m_facts.add( container, 0 );
            if ( GetHolding().move )
                GetHolding().move( added, element );
            else
                MoveInto( added, *m_valueTypes[0], element );
            InsertElement( container, added, m_valueTypes[0] );
        } );
}

const Type* ContainerAccessor::GetValueType( const void* container ) const
{
    const int index = IsVariant() ? m_facts.getValueType( container ) : 0;
    return index < 0 ? nullptr : m_valueTypes[index];
}

int ContainerAccessor::FindValueType( const Type* valueType, const char* condition ) const
{
    const bool mayBeDerived = valueType && GetValuePtrType() != PT_VALUE;
    for ( std::size_t i = 0; i < m_valueTypes.size(); ++i )
        if ( valueType == m_valueTypes[i] || ( mayBeDerived && valueType->HasBase( m_valueTypes[i] ) ) )
            return int( i );
    Assert( condition );
    return 0;
}

bool ContainerAccessor::CheckIndex( const void* container, int index ) const
{
    if ( index >= 0 && index < GetSize( container ) )
        return true;
    Assert( m_facts.texts->index );
    return false;
}

} // namespace Vorl
