#pragma once

#include <vorl/world/System.h>

namespace Vorl
{

/// Gives an IsAudibleComponent to the sounds within `sound_max_distance` of active ears, and takes it from all else.
class IsAudibleSystem final : public SelfAware<IsAudibleSystem, System>
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Hearing; }

    void Init( World& world ) override;
    void Update( float deltaTime ) override;
};

} // namespace Vorl
