#include <vorl/reflection/Attribute.h>

#include <vorl/report/Message.h>

namespace Vorl
{

ItemsSourceAttribute::ItemsSourceAttribute( TypeHash resourceType )
    : ValueAttribute( Message( std::int32_t( resourceType ) ).View() )
{
}

} // namespace Vorl
