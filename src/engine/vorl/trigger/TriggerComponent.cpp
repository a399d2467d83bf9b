#include <vorl/trigger/TriggerComponent.h>

#include <vorl/physics/PhysicsGroupIds.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/serialization/TextForms.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

TriggerComponent::TriggerComponent( const TriggerComponent& other )
    : ents( other.ents )
    , shapes( other.shapes )
    , tag( other.tag )
    , collision( other.collision )
    , owner( other.owner )
    , enabled( other.enabled )
{
    for ( const UniquePtr<TriggerFilter>& filter : other.filters )
        if ( UniquePtr<TriggerFilter> copy = filter ? CloneUnique( filter ) : nullptr )
            filters.push_back( std::move( copy ) );
}

static const ValueNames cOwners{ .rows = { { "parent", int( TriggerOwner::Parent ) } },
    .otherName = "self",
    .otherValue = int( TriggerOwner::Self ) };

void TriggerComponent::Describe( TypeBuilder<TriggerComponent>& type )
{
    type.FieldAs<std::int32_t>( "owner", &TriggerComponent::owner ).Serializer<ByName<cOwners>{}>();
    type.Field( "Shapes", &TriggerComponent::shapes );
    type.Field( "collision", &TriggerComponent::collision ).Serializer<&SerializeCollideMask>();
    type.Field( "enabled", &TriggerComponent::enabled );
    type.Field( "ents", &TriggerComponent::ents );
    type.Field( "tag", &TriggerComponent::tag );
    type.Field( "Filters", &TriggerComponent::filters );
}

static const bool s_filed = FileComponents<TriggerComponent>();

} // namespace Vorl
