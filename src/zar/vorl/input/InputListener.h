#pragma once

#include <atomic>
#include <mutex>

#include <vorl/base/Vector.h>
#include <vorl/input/InputEvent.h>

namespace Vorl
{

/// Sees input. The input context puts every event into the queue of every listener; the listener's owner
/// calls ProcessEvents when it is ready for them, and the handlers run there:
///
///     struct Camera : InputListener
///     {
///         void OnMouseMove( float x, float y, float dx, float dy ) override { ... }
///     };
class InputListener
{
public:
    /// The capacity is at least 1. When the queue is full, successive moves of the mouse become one. Without any, the
    /// newest event is lost, but never the last release of a key or the last value of a stick or trigger.
    explicit InputListener( std::size_t capacity = 512 );
    virtual ~InputListener() = default;

    InputListener( const InputListener& ) = delete;
    InputListener& operator=( const InputListener& ) = delete;

    virtual void OnMouseMove( float, float, float, float ) {}

    virtual void OnMouseWheel( float ) {}

    virtual void OnKeyDown( const ControllerId&, std::uint32_t ) {}

    virtual void OnKeyUp( const ControllerId&, std::uint32_t ) {}

    virtual void OnBeforeText() {}

    virtual void OnReservedText( const UtfString&, const UtfString& ) {}

    virtual void OnText( const UtfString&, const UtfString& ) {}

    virtual void OnReserved8( const ControllerId&, std::uint32_t, std::uint32_t, std::uint32_t ) {}

    virtual void OnReserved9( const ControllerId&, std::uint32_t, std::uint32_t, std::uint32_t ) {}

    virtual void OnReserved10( const ControllerId&, std::uint32_t, std::uint32_t, std::uint32_t ) {}

    virtual void OnStick( const ControllerId&, std::uint32_t, float, float ) {}

    virtual void OnTrigger( const ControllerId&, std::uint32_t, float ) {}

    virtual void OnControllerConnection( const ControllerId&, std::uint32_t ) {}

    /// Hands all waiting events to the handlers, the oldest first. A handler may remove its listener from the
    /// context; the events behind it are dropped then.
    virtual void ProcessEvents( float seconds );

    void QueueEvent( InputEvent event );

    /// The context calls them when it takes the listener in, and when it lets it go.
    void Enable() { m_enabled = true; }

    void Reset();

private:
    void Handle( const InputEvent& event );

    const std::size_t m_capacity;
    std::atomic<bool> m_enabled = false;
    std::mutex m_mutex; ///< guards what follows
    Vector<InputEvent> m_events;
    Vector<InputEvent> m_spare; ///< takes the events that arrive while others are handled
};

} // namespace Vorl
