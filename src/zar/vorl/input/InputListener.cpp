#include <vorl/input/InputListener.h>

#include <algorithm>

#include <boost/core/demangle.hpp>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{
/// One function out of several lambdas.
template<class... Functions>
struct Overloaded : Functions...
{
    using Functions::operator()...;
};
} // namespace

InputListener::InputListener( std::size_t capacity )
    : m_capacity( std::max<std::size_t>( capacity, 1 ) )
{
    m_events.reserve( m_capacity );
    m_spare.reserve( m_capacity );
}

void InputListener::QueueEvent( InputEvent event )
{
    const std::lock_guard lock( m_mutex );
    if ( m_events.size() == m_capacity )
    {
        if ( IsLoggingEnabled() )
            LogWithLocation( Message(
                "#InputListener overflow: ", boost::core::demangle( typeid( *this ).name() ).c_str() ) );
        m_events.pop_back();
    }
    m_events.push_back( std::move( event ) );
}

void InputListener::ProcessEvents( float )
{
    Vector<InputEvent> events;
    {
        const std::lock_guard lock( m_mutex );
        events.swap( m_events );
        m_events.swap( m_spare );
    }
    for ( const InputEvent& event : events )
    {
        Handle( event );
        if ( !m_enabled )
            break;
    }
    events.clear();
    const std::lock_guard lock( m_mutex );
    m_spare.swap( events );
}

void InputListener::Reset()
{
    m_enabled = false;
    const std::lock_guard lock( m_mutex );
    m_events.clear();
}

void InputListener::Handle( const InputEvent& event )
{
    std::visit(
        Overloaded{
            []( std::monostate ) {},
            [this]( const MouseMoveEvent& e ) { OnMouseMove( e.x, e.y, e.dx, e.dy ); },
            [this]( const MouseWheelEvent& e ) { OnMouseWheel( e.steps ); },
            [this]( const KeyDownEvent& e ) { OnKeyDown( e.controller, e.key ); },
            [this]( const KeyUpEvent& e ) { OnKeyUp( e.controller, e.key ); },
            [this]( const BeforeTextEvent& ) { OnBeforeText(); },
            [this]( const ReservedTextEvent& e ) { OnReservedText( e.first, e.second ); },
            [this]( const TextEvent& e ) { OnText( e.first, e.second ); },
            [this]( const ReservedEvent<8>& e ) { OnReserved8( e.controller, e.first, e.second, e.third ); },
            [this]( const ReservedEvent<9>& e ) { OnReserved9( e.controller, e.first, e.second, e.third ); },
            [this]( const ReservedEvent<10>& e )
            { OnReserved10( e.controller, e.first, e.second, e.third ); },
            [this]( const StickEvent& e ) { OnStick( e.controller, e.stick, e.x, e.y ); },
            [this]( const TriggerEvent& e ) { OnTrigger( e.controller, e.trigger, e.value ); },
            [this]( const ControllerConnectionEvent& e ) { OnControllerConnection( e.controller, e.state ); },
        },
        event );
}

} // namespace Vorl
