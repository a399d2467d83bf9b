#include <vorl/movement/SimpleMovement.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/reflection/Explain.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/AfterLoading.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/TransformComponent.h>

namespace Vorl
{

bool SimpleMovement::Update( World& world, Entity ent, float dt )
{
    TransformComponent* const transform = world.GetComponent<TransformComponent>( ent );
    if ( transform )
        Move( world, ent, *transform, dt );
    return transform || !FailsWithoutTransform();
}

MovementHolder::MovementHolder( const MovementHolder& other )
    : movement( CloneUnique( other.movement ) )
{
}

static void TellIfEmpty( const SimpleMovementDesc& description )
{
    if ( !description.movement && IsLoggingEnabled() )
        LogWithLocation( "A SimpleMovementDesc without `movement` moves nothing" );
}

void SimpleMovementDesc::Describe( TypeBuilder<SimpleMovementDesc>& type )
{
    Explain( type, "Moves by itself, without a path and without end." );
    type.Field( "movement", &SimpleMovementDesc::movement );
    type.Serializer<&SerializeFieldsAndThen<SimpleMovementDesc, &TellIfEmpty>>();
}

void SimpleMovementComponent::Describe( TypeBuilder<SimpleMovementComponent>& type )
{
    type.Field( "movement", &SimpleMovementComponent::movement );
}

static const bool s_filed =
    FileTypes<SimpleMovement, SimpleMovementDesc>() &&
    FileComponents<DescribedComponentManager<SimpleMovementComponent, SimpleMovementDesc>>();

} // namespace Vorl
