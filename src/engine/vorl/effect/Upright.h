#pragma once

#include <vorl/entity/Entity.h>
#include <vorl/math/Transform.h>

namespace Vorl
{

class World;

/// The nearest orientation in which the Y axis points up, also if the scale mirrors it.
Math::Quaternion GetUpright( const Math::Transform& place );

/// Turns an entity so in the world, whatever it hangs under. What hangs under it follows at once.
void TurnUpright( World& world, Entity ent );

/// Turns all attached effects upright that are `always_up`.
void TurnEffectsUpright( World& world );

} // namespace Vorl
