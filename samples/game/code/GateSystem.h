#pragma once

#include <vorl/world/System.h>

namespace Yard
{

/// When somebody enters a trigger with the tag "open", what hangs under it sets out on its path.
class GateSystem final : public Vorl::SelfAware<GateSystem, Vorl::System>
{
    void Init( Vorl::World& world ) override;

    void Update( float ) override {}

    void Open( Vorl::Entity gate );
};

} // namespace Yard
