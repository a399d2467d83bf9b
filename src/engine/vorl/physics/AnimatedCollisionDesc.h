#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// The component that makes a skinned entity hittable: PhysicsSystem keeps a kinematic capsule from each chosen bone
/// to each of its children, a quarter as thick as long.
///
///     world.AddComponent( troll, AnimatedCollisionDesc{ .skeleton_prefix = "body_" } );
struct AnimatedCollisionDesc
{
    UtfString skeleton_prefix;             ///< what the names of the chosen bones begin with
    Vector<UtfString> excluded_collisions; ///< the names of bones that are left out
    std::uint8_t collision_group_id = 0;

    bool operator==( const AnimatedCollisionDesc& ) const = default;

    static void Describe( TypeBuilder<AnimatedCollisionDesc>& type );
};

} // namespace Vorl
