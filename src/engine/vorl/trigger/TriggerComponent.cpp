#include <vorl/trigger/TriggerComponent.h>

#include <vorl/physics/PhysicsGroupIds.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/AfterLoading.h>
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

/// Told where the file is known.
static void TellOfBlindness( const TriggerComponent& trigger )
{
    if ( trigger.shapes.empty() )
        LogWithLocation( "A TriggerComponent without `Shapes` notices nobody" );
    else if ( !trigger.collision )
        LogWithLocation( "A TriggerComponent without `collision` notices nobody" );
    for ( const SharedPtr<const PhysicsShape>& shape : trigger.shapes )
        if ( shape && !HasRoom( *shape ) )
            LogWithLocation( Message( "A ", shape->GetTypeName(),
                " of a TriggerComponent notices nobody: it needs sizes above 0" ) );
}

void TriggerComponent::Describe( TypeBuilder<TriggerComponent>& type )
{
    Explain( type, "A space that notices the bodies in it. Who comes and goes is told by the events "
                   "EnteredTriggerEvent and LeftTriggerEvent, to scripts and to the game." );
    type.FieldAs<std::int32_t>( "owner", &TriggerComponent::owner )
        .Serializer<ByName<cOwners>{}>()
        .Attribute<DescriptionAttribute>(
            "who gets the events: the entity itself, or the one that it hangs under" );
    type.Field( "Shapes", &TriggerComponent::shapes );
    type.Field( "collision", &TriggerComponent::collision )
        .Serializer<&SerializeCollideMask>()
        .Attribute<DescriptionAttribute>(
            "the groups of bodies that it notices, as in `unit|debris`; without any it notices nobody" );
    type.Field( "enabled", &TriggerComponent::enabled );
    type.Field( "ents", &TriggerComponent::ents ).Attribute<StateAttribute>();
    type.Field( "tag", &TriggerComponent::tag )
        .Attribute<DescriptionAttribute>( "goes with the events, to tell triggers apart" );
    type.Field( "Filters", &TriggerComponent::filters )
        .Attribute<DescriptionAttribute>( "all of them must let somebody pass" );
    type.Serializer<&SerializeFieldsAndThen<TriggerComponent, &TellOfBlindness>>();
}

static const bool s_filed = FileComponents<TriggerComponent>();

} // namespace Vorl
