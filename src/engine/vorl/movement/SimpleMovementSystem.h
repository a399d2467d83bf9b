#pragma once

#include <vorl/world/System.h>

namespace Vorl
{

/// Lets every entity with a SimpleMovementComponent take a step, on all workers. It goes before the system that
/// computes the world transforms.
class SimpleMovementSystem final : public SelfAware<SimpleMovementSystem, System>
{
public:
    void Init( World& world ) override;
    void Update( float deltaTime ) override;
};

} // namespace Vorl
