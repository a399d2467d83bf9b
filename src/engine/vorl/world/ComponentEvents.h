#pragma once

#include <vorl/entity/Entity.h>

namespace Vorl
{

/// Says that a component has come or is about to go, if its type was registered with the world. It is sent on
/// the component bus at the component id, and on the system bus.
struct ComponentEvent
{
    Entity entity;
    int componentId = -1;
};

struct ComponentCreatedEvent : ComponentEvent
{
};

struct ComponentRemovedEvent : ComponentEvent
{
};

} // namespace Vorl
