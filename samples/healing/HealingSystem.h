#pragma once

#include <vorl/world/System.h>

/// Mends whoever has a remedy.
class HealingSystem final : public Vorl::SelfAware<HealingSystem, Vorl::System>
{
    void Init( Vorl::World& world ) override;
    void Update( float seconds ) override;
};
