#pragma once

#include <vorl/world/System.h>

namespace Vorl
{

/// Removes entities whose LifeTimeComponent has run out, and asks for the fade of those that dissolve by a
/// FadeEntityOutRequest on the system bus. It hears DissolveEntityRequest on both buses.
class LifeTimeSystem final : public SelfAware<LifeTimeSystem, System>
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::LifeTimes; }

    void Init( World& world ) override;
    void Update( float deltaTime ) override;
};

} // namespace Vorl
