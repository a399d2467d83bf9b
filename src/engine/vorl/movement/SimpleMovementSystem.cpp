#include <vorl/movement/SimpleMovementSystem.h>

#include <vorl/movement/SimpleMovement.h>
#include <vorl/physics/PhysicsComponent.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

void SimpleMovementSystem::Init( World& world )
{
    SetAccess( world.GetSignature<SimpleMovementComponent, TransformComponent>(),
        world.GetSignature<ParentComponent, SkeletonComponent, PhysicsComponent>() );
}

void SimpleMovementSystem::Update( float deltaTime )
{
    World& world = GetWorld();
    world.VisitParallel<SimpleMovementComponent, TransformComponent>(
        [&world, deltaTime]( Entity ent, SimpleMovementComponent& component, TransformComponent& transform )
        {
            if ( component.movement )
                component.movement->Move( world, ent, transform, deltaTime );
        },
        1024 );
}

static const bool s_filed = FilePlainSystems<SimpleMovementSystem>();

} // namespace Vorl
