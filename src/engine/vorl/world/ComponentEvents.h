#pragma once

#include <vorl/event/EntityEventBase.h>

namespace Vorl
{

/// Says that a component has come or is about to go, if its type was registered with the world. It is sent on
/// the component bus at the component id, and on the system bus.
struct ComponentEvent : EntityEventBase
{
    int componentId = -1;

    static void Describe( auto& type )
    {
        type.template Base<EntityEventBase>();
        type.Field( "argName1", &ComponentEvent::entity );
        type.Field( "argName2", &ComponentEvent::componentId );
    }
};

struct ComponentCreatedEvent : ComponentEvent
{
};

struct ComponentRemovedEvent : ComponentEvent
{
};

} // namespace Vorl
