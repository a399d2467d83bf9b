#pragma once

#include <vorl/base/Deque.h>
#include <vorl/base/Variant.h>
#include <vorl/event/EventNode.h>

namespace Vorl
{

/// Keeps events of several types in the order in which they came over the system bus, so that a system deals
/// with them in its update. It can be stored.
///
///     void Init( World& ) override { m_events.Subscribe( *this ); }
///
///     void Update( float ) override { m_events.Flush( [&]( const auto& event ) { ... } ); }
template<class... Events>
class EventObserver
{
public:
    /// The observer has to live as long as the node.
    void Subscribe( WorldEventNode& node )
    {
        ( node.Subscribe<Events>( [this]( const Events& event ) { m_events.emplace_back( event ); } ), ... );
    }

    /// Calls the function with each event, and forgets it.
    template<class Function>
    void Flush( const Function& function )
    {
        for ( ; !m_events.empty(); m_events.pop_front() )
            ( CallWith( function, std::get_if<Events>( &m_events.front() ) ), ... );
    }

    static void Describe( auto& type ) { type.Field( "events", &EventObserver::m_events ); }

private:
    static void CallWith( const auto& function, const auto* event )
    {
        if ( event )
            function( *event );
    }

    Deque<Variant<Events...>> m_events;
};

} // namespace Vorl
