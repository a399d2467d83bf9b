#pragma once

#include <vorl/base/Variant.h>
#include <vorl/math/Transform.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

class Ecs;
struct ParentComponent;

/// Where an entity is: relative to what it hangs under, and in the world. The place in the world follows from
/// the other one; see World::UpdateWorldTransform and TransformsSynchronizeSystem.
struct TransformComponent
{
    Math::Transform local;
    Math::Transform world;

    /// Entities look along their X axis, and the other way where that is mirrored.
    Math::Vector3 GetForward() const { return local.GetForward(); }

    Math::Vector3 GetWorldForward() const { return world.GetForward(); }

    static void Describe( TypeBuilder<TransformComponent>& type );
};

/// The place in the world that an entity is relative to: that of its parent, or of the bone that it hangs from.
/// None when the parent has no transform or is not alive.
Optional<Math::Transform> FindParentTransform( Ecs& store, const ParentComponent& link );

} // namespace Vorl
