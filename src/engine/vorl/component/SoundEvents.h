#pragma once

#include <vorl/event/EntityEventBase.h>

namespace Vorl
{

/// A synthesized sound has been made. The event's own entity is the parent that it was made for.
struct SoundSynthesizedCreatedEvent : EntityEventBase
{
    Entity soundEntity;

    static void ListMembers( auto& add )
    {
        add( "GetParentEntity", &SoundSynthesizedCreatedEvent::entity );
        add( "GetEntity", &SoundSynthesizedCreatedEvent::soundEntity );
    }
};

} // namespace Vorl
