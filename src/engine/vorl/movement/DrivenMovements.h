#pragma once

#include <vorl/math/Transform.h>
#include <vorl/movement/SimpleMovement.h>

namespace Vorl
{

/// What the movements that speed up and slow down have in common. Under a scaled parent, forward and homing
/// movements count their speed in the parent's space, SimpleDirMovement counts it in the world.
class DrivenMovement : public SimpleMovement
{
public:
    float current_speed = 0; ///< kept between 0 and the most
    float max_speed = 0;
    float acceleration = 0;
    Math::Vector3 velocity; ///< of the last step

    float GetVelocityLength() const override { return velocity.Length(); }

protected:
    /// Brings speed and velocity up to date, and tells how far that leads.
    Math::Vector3 Drive( const Math::Vector3& direction, float dt );
};

/// Goes along a direction in the world.
class SimpleDirMovement final : public SelfAware<SimpleDirMovement, DrivenMovement>
{
public:
    Math::Vector3 dir{ 1, 0, 0 }; ///< its length counts

    void Move( World& world, Entity ent, TransformComponent& transform, float dt ) override;
    static void Describe( TypeBuilder<SimpleDirMovement>& type );
};

/// Goes where the entity looks.
class SimpleForwardMovement final : public SelfAware<SimpleForwardMovement, DrivenMovement>
{
public:
    void Move( World& world, Entity ent, TransformComponent& transform, float dt ) override;
    static void Describe( TypeBuilder<SimpleForwardMovement>& type );
};

/// Goes where the entity looks, while it turns towards a target: the middle of its body, or its place if it has none.
class SimpleHomingMovement final : public SelfAware<SimpleHomingMovement, DrivenMovement>
{
public:
    float angle_speed = 0;        ///< in degrees a second
    Entity target;                ///< forgotten when it has no transform
    bool turn_window_only = true; ///< turns only towards what is in front; not stored
    bool homing_reverted = false; ///< counts all but what is exactly behind as in front

    void Move( World& world, Entity ent, TransformComponent& transform, float dt ) override;
    static void Describe( TypeBuilder<SimpleHomingMovement>& type );

private:
    bool FailsWithoutTransform() const override { return true; }

    void TurnTowards(
        const Math::Vector3& aim, const Math::Transform& space, Math::Transform& local, float dt ) const;
};

} // namespace Vorl
