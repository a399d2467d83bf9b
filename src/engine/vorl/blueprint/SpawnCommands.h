#pragma once

#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/resource/ResourceHandle.h>
#include <vorl/world/EntityCommandBuffer.h>

/// The functions of Spawning.h for systems that run beside others: what they record happens when the command
/// buffer is flushed. An entity that is dead by then is left alone, and nothing is spawned under a dead parent.
namespace Vorl
{

/// What an entity is spawned from: a template, one that its owner keeps until then, or a blueprint that is
/// loaded by its name.
using SpawnSource = std::variant<EntityTemplate, const EntityTemplate*, ResourceHandle<EntityBlueprint>>;

void SpawnEntity( EntityCommandBuffer& commands, SpawnSource source, const Math::Transform& transform,
    Entity parent = {}, IdString attachment = {}, const ComponentMask& mask = cAllComponents );

void ApplyTemplate( EntityCommandBuffer& commands, Entity ent, EntityTemplate source,
    const ComponentMask& mask = cAllComponents, bool withChildren = true );

void ApplyBlueprint( EntityCommandBuffer& commands, Entity ent, SharedPtr<EntityBlueprint> blueprint,
    const ComponentMask& mask = cAllComponents, bool withChildren = true );

} // namespace Vorl
