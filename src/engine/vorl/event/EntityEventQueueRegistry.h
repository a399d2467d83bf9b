#pragma once

#include <vorl/event/EventBus.h>

namespace Vorl
{

/// Knows the event types for which every world has queues from the start, so that they can be sent by their
/// hash. Types are filed while static objects are constructed:
///
///     static const bool s_filed = FileEvents<DamageEvent, HealEvent>();
class EntityEventQueueRegistry
{
public:
    /// Makes the queues of one event type on a world's buses.
    using Creator = void ( * )( EventBusSet& buses );

    void Register( Creator creator ) { m_creators.push_back( creator ); }

    void CreateQueues( EventBusSet& buses ) const
    {
        for ( const Creator creator : m_creators )
            creator( buses );
    }

private:
    Vector<Creator> m_creators;
};

EntityEventQueueRegistry& GetEntityEventQueueRegistry();

template<class Event>
void CreateEventQueues( EventBusSet& buses )
{
    buses.m_systemBus.GetOrCreateEventQueue<EventQueue<Event, NullBusAddress>>();
    buses.m_entityBus.GetOrCreateEventQueue<EventQueue<Event, Entity>>();
}

template<class... Events>
bool FileEvents()
{
    ( GetEntityEventQueueRegistry().Register( &CreateEventQueues<Events> ), ... );
    return true;
}

} // namespace Vorl
