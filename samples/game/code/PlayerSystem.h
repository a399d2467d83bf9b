#pragma once

#include <vorl/base/IdString.h>
#include <vorl/math/Transform.h>
#include <vorl/world/System.h>

namespace Yard
{

/// Marks who is steered by the action map "walking".
struct PlayerComponent
{
    Vorl::IdString impact; ///< the blueprint that appears where a shot ends
    float speed = 1;       ///< in metres a second

    static void Describe( Vorl::TypeBuilder<PlayerComponent>& type );
};

/// Turns actions into walking and shooting.
class PlayerSystem final : public Vorl::SelfAware<PlayerSystem, Vorl::System>
{
    void Init( Vorl::World& world ) override;
    void Update( float deltaTime ) override;
};

} // namespace Yard
