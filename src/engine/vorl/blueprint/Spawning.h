#pragma once

#include <vorl/base/ComponentMask.h>
#include <vorl/base/IdString.h>
#include <vorl/entity/Entity.h>
#include <vorl/math/Transform.h>
#include <vorl/memory/SharedPtr.h>

/// Entities made from templates and blueprints:
///
///     const Entity lamp = SpawnFromBlueprint( world, "street_lamp", { .position = corner } );
///     SpawnChild( world, GetBlueprint( "moth" ), lamp, "bulb" );
///
/// The given transform counts in place of one that the template has. A mask says which components are taken
/// from the template; the entities that hang under the new one get theirs by the same mask. The world's
/// listeners hear of each entity when all that hangs under it is there. Of a blueprint its latest version counts,
/// which is loaded if need be. In place of one that is null or cannot be had by its name there is the one named
/// "error"; each fault is reported once.
namespace Vorl
{

class EntityBlueprint;
class EntityTemplate;
class World;

inline constexpr ComponentMask cAllComponents = ~ComponentMask();

/// An entity with nothing but a place.
Entity SpawnEntity( World& world, const Math::Transform& transform );

/// An entity at a place that is relative to another one.
Entity SpawnAt( World& world, Entity target, const Math::Transform& offset );

Entity SpawnFromTemplate( World& world, const EntityTemplate& source, const Math::Transform& transform,
    const ComponentMask& mask = cAllComponents );

Entity SpawnFromBlueprint( World& world, const SharedPtr<EntityBlueprint>& blueprint,
    const Math::Transform& transform, const ComponentMask& mask = cAllComponents );
Entity SpawnFromBlueprint( World& world, IdString blueprint, const Math::Transform& transform );

Entity SpawnAtFromBlueprint(
    World& world, const SharedPtr<EntityBlueprint>& blueprint, Entity target, const Math::Transform& offset );
Entity SpawnAtFromBlueprint( World& world, IdString blueprint, Entity target, const Math::Transform& offset );

/// An entity that hangs under another, at a place that is relative to it or to a bone of its skeleton.
Entity SpawnChildFromTemplate( World& world, const EntityTemplate& source, Entity parent,
    IdString attachment = {}, const Math::Transform& transform = {},
    const ComponentMask& mask = cAllComponents );
Entity SpawnChild( World& world, const SharedPtr<EntityBlueprint>& blueprint, Entity parent,
    IdString attachment = {}, const Math::Transform& transform = {},
    const ComponentMask& mask = cAllComponents );

/// Gives an entity what a template has. Components that it has already are replaced, and announced all the
/// same. What hangs under it follows `childMask`, if there is one.
void InstantiateTemplate( World& world, Entity ent, const EntityTemplate& source,
    const ComponentMask& mask = cAllComponents, bool withChildren = true,
    const ComponentMask* childMask = nullptr );

/// InstantiateTemplate for a blueprint, which the entity remembers in its BlueprintComponent.
void InstantiateBlueprint( World& world, Entity ent, const SharedPtr<EntityBlueprint>& blueprint,
    const ComponentMask& mask = cAllComponents, bool withChildren = true );

/// The other direction: adds what an entity has to a template, as far as templates can hold it.
void PackEntity( World& world, Entity ent, EntityTemplate& target );

} // namespace Vorl
