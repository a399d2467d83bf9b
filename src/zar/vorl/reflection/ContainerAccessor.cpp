#include <vorl/reflection/ContainerAccessor.h>

#include <stdexcept>

#include <vorl/report/Report.h>

namespace Vorl
{

void ContainerAccessor::CheckElementType(
    const Type* valueType, const char* condition, Location location ) const
{
    const bool fits =
        m_valPtrType == PT_VALUE ? valueType == m_valType : valueType && valueType->HasBase( m_valType );
    if ( !fits )
        Assert( condition, location );
}

bool ContainerAccessor::CheckIndex( int index, int size, const char* condition, Location location )
{
    if ( index >= 0 && index < size )
        return true;
    Assert( condition, location );
    return false;
}

void ContainerAccessor::RequireIndex( int index, int size, const char* condition, Location location )
{
    if ( !CheckIndex( index, size, condition, location ) )
        throw std::out_of_range( "vector::at out of range" );
}

} // namespace Vorl
