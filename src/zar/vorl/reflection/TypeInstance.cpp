#include <vorl/reflection/TypeInstance.h>

#include <vorl/reflection/TypeRegistry.h>

namespace Vorl
{

TypeInstance Field::GetInstance( void* owner ) const
{
    return { m_type, m_holding->get( GetStorage( owner ) ) };
}

Optional<TypeInstance> TypeInstance::GetField( UtfStringView name ) const
{
    const Field* field = value ? type->FindField( name ) : nullptr;
    if ( !field )
        return {};
    return field->GetInstance( type->ToBase( value, field->GetOwner() ) );
}

TypeInstance TypeInstance::GetWhole() const
{
    if ( !value || !type->GetOperations().toSelfAware )
        return *this;
    SelfAwareType* self = type->GetOperations().toSelfAware( value );
    const Type* ownType = type->GetRegistry().FindType( self->GetTypeHash() );
    if ( !ownType || !ownType->GetOperations().fromSelfAware )
        return *this;
    return { ownType, ownType->GetOperations().fromSelfAware( self ) };
}

} // namespace Vorl
