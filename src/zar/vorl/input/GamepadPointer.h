#pragma once

#include <vorl/input/InputListener.h>
#include <vorl/math/Vector2.h>

namespace Vorl
{

class Mouse;

/// Lets the left stick of a pad move the pointer, and follows the mouse in between. How fast it moves is set by
/// `gamepad_pointer_speed`, in window heights a second, and `gamepad_pointer_acceleration`.
class GamepadPointer final : public InputListener
{
public:
    /// Handles the events and moves the pointer, which takes the mouse along. It rests while the mouse shows no
    /// cursor: the stick is the game's then.
    void Update( float seconds, Mouse& mouse );

    /// Forgets where it was and how it moved.
    void Rest() { m_position = m_velocity = m_speed = {}; }

    /// For a mouse that was moved without an event. The moves that still wait are older, and do not undo it.
    void SetPosition( Math::Vector2 position );

    Math::Vector2 GetPosition() const { return m_position; }

    /// What the stick asks for, from -1 to 1 each way, with y downwards.
    Math::Vector2 GetVelocity() const { return m_velocity; }

    void OnMouseMove( float x, float y, float, float ) override { m_position = { x, y }; }

    void OnStick( const ControllerId&, std::uint32_t stick, float x, float y ) override;

private:
    Math::Vector2 m_position;
    ControllerId m_steeringPad; ///< whose stick was last beyond its dead zone
    Math::Vector2 m_velocity;
    Math::Vector2 m_speed; ///< in window heights a second
};

} // namespace Vorl
