#pragma once

#include <vorl/world/System.h>

namespace Vorl
{

/// Takes the entities that have a moving BezierMovementComponent along their paths, on all workers. For one that
/// arrives it sends a MoveEndEvent, on the system bus and to the entity.
class BezierMovementSystem final : public SelfAware<BezierMovementSystem, System>
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Movements; }

    void Init( World& world ) override;
    void Update( float deltaTime ) override;
};

} // namespace Vorl
