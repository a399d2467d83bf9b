#pragma once

#include <vorl/base/IdString.h>
#include <vorl/event/EntityEventBase.h>

namespace Vorl
{

/// Another entity has come into a trigger. The entity is the trigger's owner.
struct EnteredTriggerEvent : EntityEventBase
{
    Entity otherEntity;
    IdString tag;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &EnteredTriggerEvent::entity );
        add( "GetOtherEntity", &EnteredTriggerEvent::otherEntity );
        add( "Gettag", &EnteredTriggerEvent::tag );
    }
};

/// It is inside no longer; it may be dead.
struct LeftTriggerEvent : EntityEventBase
{
    Entity otherEntity;
    IdString tag;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &LeftTriggerEvent::entity );
        add( "GetOtherEntity", &LeftTriggerEvent::otherEntity );
        add( "Gettag", &LeftTriggerEvent::tag );
    }
};

} // namespace Vorl
