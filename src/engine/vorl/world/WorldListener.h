#pragma once

#include <vorl/entity/Entity.h>

namespace Vorl
{

class World;

/// Hears of entities that were spawned, when all their components and children are there, and of entities
/// that were removed.
class WorldListener
{
public:
    virtual void OnEntitySpawned( World& world, Entity ent ) = 0;
    virtual void OnEntityRemoved( World& world, Entity ent ) = 0;

    /// A load has removed all entities and events. What was kept of them has to go now: the loaded entities
    /// may have the same handles.
    virtual void OnWorldCleared( World& /*world*/ ) {}

protected:
    ~WorldListener() = default;
};

} // namespace Vorl
