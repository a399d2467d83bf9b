#pragma once

#include <vorl/world/System.h>

namespace Vorl
{

/// Keeps the world boxes of BoundsComponent with their entities. It goes behind the system that computes the
/// world transforms.
class BoundsSystem final : public SelfAware<BoundsSystem, System>
{
public:
    void Init( World& world ) override;
    void Update( float deltaTime ) override;
};

} // namespace Vorl
