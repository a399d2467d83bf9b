#include <vorl/movement/AffectorSystem.h>

#include <vorl/movement/AffectorComponent.h>
#include <vorl/scene/LightComponent.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

void AffectorSystem::Init( World& world )
{
    SetAccess(
        world.GetSignature<AffectorComponent, LightComponent, MeshComponent, TransformComponent>(), {} );
}

void AffectorSystem::Update( float deltaTime )
{
    World& world = GetWorld();
    world.VisitParallel<AffectorComponent>(
        [&]( Entity ent, AffectorComponent& affectors ) { affectors.Update( world, ent, deltaTime ); }, 512 );
}

static const bool s_filed = FilePlainSystems<AffectorSystem>();

} // namespace Vorl
