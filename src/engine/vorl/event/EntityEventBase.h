#pragma once

#include <vorl/entity/Entity.h>

namespace Vorl
{

/// What every event and request about an entity begins with, and its reflected base. The events describe all
/// their members themselves: "argName1", "argName2" and so on, or "argName" where the entity is the only one.
struct EntityEventBase
{
    Entity entity;

    static void Describe( auto& ) {}
};

} // namespace Vorl
