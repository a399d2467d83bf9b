#pragma once

#include <vorl/math/Radian.h>
#include <vorl/math/Vector3.h>
#include <vorl/movement/SimpleMovement.h>

namespace Vorl
{

/// Flies like a shell and looks where it flies. The arc does not depend on the steps, and has no end.
class SimpleArtilleryMovement final : public SelfAware<SimpleArtilleryMovement, SimpleMovement>
{
public:
    float timer = 0; ///< since the launch
    float gravity = 9.81f;
    float current_speed = 5;       ///< at the launch
    Math::Radian angle_turn_rate;  ///< how steep the launch is
    Math::Vector3 target_position; ///< gives the heading, no more
    Math::Vector3 initial_position;
    Math::Vector3 velocity; ///< the way of the last step, however long that took

    void Move( World& world, Entity ent, TransformComponent& transform, float dt ) override;

    float GetVelocityLength() const override { return velocity.Length(); }

    static void Describe( TypeBuilder<SimpleArtilleryMovement>& type );
};

} // namespace Vorl
