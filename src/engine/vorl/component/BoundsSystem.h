#pragma once

#include <vorl/world/System.h>

namespace Vorl
{

/// Keeps the world boxes of BoundsComponent with their entities.
class BoundsSystem final : public SelfAware<BoundsSystem, System>
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Bounds; }

    void Init( World& world ) override;
    void Update( float deltaTime ) override;
};

} // namespace Vorl
