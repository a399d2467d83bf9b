#include <vorl/movement/SimpleUpDownMovement.h>

#include <vorl/movement/ParentSpace.h>
#include <vorl/reflection/Explain.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/TransformComponent.h>

namespace Vorl
{

void SimpleUpDownMovement::Move( World& world, Entity ent, TransformComponent& transform, float dt )
{
    const float before = interpolator.GetCurrent();
    const float rise = interpolator.Update( dt ) - before;
    transform.local.position += ToLocalStep( GetParentSpace( world, ent ), { 0, rise, 0 } );
    if ( interpolator.timer.IsFinished() )
    {
        interpolator.timer.Reset();
        std::swap( interpolator.start, interpolator.end );
    }
}

void SimpleUpDownMovement::Describe( TypeBuilder<SimpleUpDownMovement>& type )
{
    Explain( type, "Rises and sinks, again and again." );
    type.Base<SimpleMovement>();
    type.Field( "interpolator", &SimpleUpDownMovement::interpolator );
}

static const bool s_filed = FileTypes<SimpleUpDownMovement>();

} // namespace Vorl
