#include <vorl/movement/BezierMovementSystem.h>

#include <vorl/component/MotionEvents.h>
#include <vorl/movement/BezierMovementComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

void BezierMovementSystem::Init( World& world )
{
    SetAccess( world.GetSignature<BezierMovementComponent, TransformComponent>(), {} );
}

void BezierMovementSystem::Update( float deltaTime )
{
    GetWorld().VisitParallel<BezierMovementComponent, TransformComponent>(
        [&]( Entity ent, BezierMovementComponent& movement, TransformComponent& transform )
        {
            if ( !movement.moving )
                return;
            movement.Advance( transform.local, deltaTime );
            if ( !movement.moving )
                GetCommandBuffer().SendEventToBoth( MoveEndEvent{ { ent } } );
        } );
}

static const bool s_filed = FilePlainSystems<BezierMovementSystem>();

} // namespace Vorl
