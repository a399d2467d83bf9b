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

/// The key, stick or trigger whose state an event sets for good: without the last of them it would stay held.
struct Control
{
    std::size_t kind;
    ControllerId controller;
    std::uint32_t code;

    bool operator==( const Control& ) const = default;
};

Optional<Control> GetSettledControl( const InputEvent& event )
{
    if ( const auto* up = std::get_if<KeyUpEvent>( &event ) )
        return Control{ event.index(), up->controller, up->key };
    if ( const auto* stick = std::get_if<StickEvent>( &event ) )
        return Control{ event.index(), stick->controller, stick->stick };
    if ( const auto* trigger = std::get_if<TriggerEvent>( &event ) )
        return Control{ event.index(), trigger->controller, trigger->trigger };
    return std::nullopt;
}

/// Makes one move of the two newest between which nothing else has happened; false when there are no such.
bool MergeMoves( Vector<InputEvent>& events )
{
    for ( std::size_t index = events.size(); --index > 0; )
    {
        auto* const later = std::get_if<MouseMoveEvent>( &events[index] );
        const auto* const earlier = std::get_if<MouseMoveEvent>( &events[index - 1] );
        if ( !later || !earlier )
            continue;
        later->dx += earlier->dx;
        later->dy += earlier->dy;
        events.erase( events.begin() + index - 1 );
        return true;
    }
    return false;
}

/// Of those before the last, the newest that is not the last word on a control; the newest of all where there is no
/// such.
std::size_t FindDispensable( const Vector<InputEvent>& events )
{
    for ( std::size_t index = events.size() - 1; index--; )
    {
        const Optional<Control> control = GetSettledControl( events[index] );
        const auto settlesIt = [&]( const InputEvent& later )
        { return GetSettledControl( later ) == control; };
        if ( !control || std::any_of( events.begin() + index + 1, events.end(), settlesIt ) )
            return index;
    }
    return events.size() - 2;
}
} // namespace

InputListener::InputListener( std::size_t capacity )
    : m_capacity( std::max<std::size_t>( capacity, 1 ) )
{
    m_events.reserve( m_capacity + 1 );
    m_spare.reserve( m_capacity + 1 );
}

void InputListener::QueueEvent( InputEvent event )
{
    const std::lock_guard lock( m_mutex );
    m_events.push_back( std::move( event ) );
    if ( m_events.size() <= m_capacity || MergeMoves( m_events ) )
        return;
    if ( IsLoggingEnabled() )
        LogWithLocation(
            Message( "#InputListener overflow: ", boost::core::demangle( typeid( *this ).name() ).c_str() ) );
    m_events.erase( m_events.begin() + FindDispensable( m_events ) );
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
