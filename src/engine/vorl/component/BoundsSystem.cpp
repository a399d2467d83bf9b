#include <vorl/component/BoundsSystem.h>

#include <vorl/component/BoundsComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

void BoundsSystem::Init( World& world )
{
    SetAccess( world.GetSignature<BoundsComponent>(), world.GetSignature<TransformComponent>() );
}

void BoundsSystem::Update( float )
{
    GetWorld().VisitParallel<BoundsComponent, const TransformComponent>(
        []( Entity, BoundsComponent& bounds, const TransformComponent& transform )
        {
            if ( !bounds.aabb.IsEmpty() )
                bounds.world_aabb = TransformAabb( bounds.aabb, transform.world );
        },
        2048 );
}

static const bool s_filed = FilePlainSystems<BoundsSystem>();

} // namespace Vorl
