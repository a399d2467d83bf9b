#pragma once

#include <vorl/world/System.h>

namespace Vorl
{

/// Delivers the events on the buses of its world. Every world has one, which comes before all other systems.
class EventDispatchSystem final : public SelfAware<EventDispatchSystem, System>
{
public:
    void Update( float deltaTime ) override { UpdateEventBuses( *m_eventBusSet, deltaTime ); }
};

} // namespace Vorl
