#pragma once

#include <vorl/world/System.h>

namespace Vorl
{

/// Calls the affectors of all entities, on all workers. They may write the light, the mesh and the transform of
/// their entity.
class AffectorSystem final : public SelfAware<AffectorSystem, System>
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Affectors; }

    void Init( World& world ) override;
    void Update( float deltaTime ) override;
};

} // namespace Vorl
