#pragma once

#include <vorl/entity/Entity.h>
#include <vorl/math/Transform.h>

namespace Vorl
{

class World;

/// Where the space that an entity's transform is relative to lay in the world when that was last computed.
Math::Transform GetParentSpace( World& world, Entity ent );

/// A step in the world as seen in such a space. Along an axis of size 0 nothing gets anywhere.
Math::Vector3 ToLocalStep( const Math::Transform& space, const Math::Vector3& step );

} // namespace Vorl
