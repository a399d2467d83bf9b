#include <vorl/reflection/Attribute.h>

#include <vorl/report/Message.h>

namespace Vorl
{

ItemsSourceAttribute::ItemsSourceAttribute( TypeHash resourceType )
    : ValueAttribute( Message( std::int32_t( resourceType ) ).View() )
{
}

FieldConditionAttribute::FieldConditionAttribute( UtfString field, AttributeValue value )
    : field( std::move( field ) )
    , value( std::move( value ) )
{
}

HiddenFieldAttribute::HiddenFieldAttribute()
    : VisibleIfEqualAttribute( "", true )
{
}

} // namespace Vorl
