#include <vorl/reflection/TypeInstanceHolder.h>

#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Report.h>

namespace Vorl
{

TypeInstanceHolder::TypeInstanceHolder( TypeHash typeHash, const void* source )
{
    const Type* type = GetTypeRegistry().FindType( typeHash );
    VORL_ASSERT( type != nullptr );
    if ( type )
        m_value = CloneObject( *type, source );
}

TypeInstanceHolder::TypeInstanceHolder( const TypeInstanceHolder& other )
{
    const auto [type, value] = other.Get();
    VORL_ASSERT( type != nullptr );
    if ( type )
        m_value = CloneObject( *type, value );
}

TypeInstance TypeInstanceHolder::Get() const
{
    if ( !m_value )
        return {};
    return { m_value.get_deleter().type, m_value.get() };
}

TypeHash TypeInstanceHolder::GetHash() const
{
    const Type* type = Get().type;
    return type ? type->GetHash() : TypeHash::None;
}

bool operator==( const TypeInstanceHolder& left, const TypeInstanceHolder& right )
{
    const auto [type, value] = left.Get();
    const auto [otherType, otherValue] = right.Get();
    return type == otherType && ( !type || type->CompareValues( value, otherValue ) == 0 );
}

} // namespace Vorl
