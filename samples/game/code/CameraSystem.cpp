#include <samples/game/code/CameraSystem.h>

#include <cmath>

#include <samples/game/code/PlayerSystem.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

using namespace Vorl;

namespace Yard
{

void FollowsPlayerComponent::Describe( TypeBuilder<FollowsPlayerComponent>& type )
{
    type.Field( "offset", &FollowsPlayerComponent::offset );
    type.Field( "seconds", &FollowsPlayerComponent::seconds );
}

void CameraSystem::Init( World& world )
{
    SetAccess( world.GetSignature<TransformComponent>(),
        world.GetSignature<PlayerComponent, FollowsPlayerComponent>() );
}

void CameraSystem::Update( float deltaTime )
{
    Optional<Math::Vector3> player;
    GetWorld().Visit<const PlayerComponent, const TransformComponent>(
        [&]( Entity, const PlayerComponent&, const TransformComponent& place )
        { player = place.local.position; } );
    if ( !player )
        return;
    GetWorld().Visit<const FollowsPlayerComponent, TransformComponent>(
        [&]( Entity, const FollowsPlayerComponent& follower, TransformComponent& place )
        {
            const Math::Vector3 wanted = *player + follower.offset;
            const float share = follower.seconds > 0 ? 1 - std::exp( -deltaTime / follower.seconds ) : 1;
            place.local.position += ( wanted - place.local.position ) * share;
        } );
}

static const bool s_filed = FileComponents<FollowsPlayerComponent>() && FilePlainSystems<CameraSystem>();

} // namespace Yard
