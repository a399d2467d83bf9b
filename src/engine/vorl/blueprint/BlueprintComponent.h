#pragma once

#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/resource/ResourceHolder.h>

namespace Vorl
{

/// The blueprint that an entity was spawned from. It is saved with the world as the blueprint's name.
struct BlueprintComponent
{
    ResourceHolder<EntityBlueprint> blueprint;

    static void Describe( TypeBuilder<BlueprintComponent>& type );
};

} // namespace Vorl
