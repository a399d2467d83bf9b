#pragma once

#include <vorl/base/IdString.h>
#include <vorl/base/Vector.h>
#include <vorl/entity/Entity.h>
#include <vorl/math/Vector3.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// Asks DecalSystem, once, for a decal on the surface below the entity.
///
///     const Entity impact = SpawnEntity( world, { .position = hit.position } );
///     world.AddComponent( impact, DecalComponent{ .blueprint = "bullet_hole", .scale = { 0.2f, 1, 0.2f } } );
struct DecalComponent
{
    IdString blueprint;       ///< of the decal; without one the entity itself is moved onto the surface
    Math::Vector3 scale{ 1 }; ///< x and z across the surface; the rays are twice as long as y
    bool always_up = true;    ///< below is the world's down, not the entity's
    bool created = false;     ///< the request has been taken up
    bool attach = false;      ///< the decal hangs under the entity

    static void Describe( TypeBuilder<DecalComponent>& type );
};

/// The decals that hang under an entity, the oldest first. They fade out when it loses this component.
struct DecalLinkComponent
{
    Vector<Entity> children;

    static void Describe( TypeBuilder<DecalLinkComponent>& type );
};

} // namespace Vorl
