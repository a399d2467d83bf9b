#pragma once

#include <vorl/entity/Entity.h>
#include <vorl/math/Quaternion.h>

namespace Vorl
{

class World;

/// The nearest orientation whose Y axis points up.
Math::Quaternion GetUpright( const Math::Quaternion& orientation );

/// Turns an entity so in the world, whatever it hangs under. What hangs under it follows at once.
void TurnUpright( World& world, Entity ent );

/// Turns all attached effects upright that are `always_up`.
void TurnEffectsUpright( World& world );

} // namespace Vorl
