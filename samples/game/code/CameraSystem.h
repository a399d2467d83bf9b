#pragma once

#include <vorl/math/Vector3.h>
#include <vorl/world/System.h>

namespace Yard
{

/// Lets an entity, mostly a camera, stay at a place as seen from the player.
struct FollowsPlayerComponent
{
    Vorl::Math::Vector3 offset;
    float seconds = 0.3f; ///< it lags behind by so much

    static void Describe( Vorl::TypeBuilder<FollowsPlayerComponent>& type );
};

/// Moves what follows the player.
class CameraSystem final : public Vorl::SelfAware<CameraSystem, Vorl::System>
{
    void Init( Vorl::World& world ) override;
    void Update( float deltaTime ) override;
};

} // namespace Yard
