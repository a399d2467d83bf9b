#pragma once

#include <vorl/world/System.h>

namespace Vorl
{

/// Lets every entity with a SimpleMovementComponent take a step, on all workers.
class SimpleMovementSystem final : public SelfAware<SimpleMovementSystem, System>
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Movements; }

    void Init( World& world ) override;
    void Update( float deltaTime ) override;
};

} // namespace Vorl
