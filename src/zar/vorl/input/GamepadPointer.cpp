#include <vorl/input/GamepadPointer.h>

#include <algorithm>
#include <cmath>

#include <vorl/config/ConfigVariable.h>
#include <vorl/input/InputCodes.h>
#include <vorl/input/Mouse.h>

namespace Vorl
{

using Math::Vector2;

namespace
{

ConfigVariable<float> g_speed( "gamepad_pointer_speed", 4, 1.4f );
ConfigVariable<float> g_acceleration( "gamepad_pointer_acceleration", 4, 4.0f );

constexpr float cDeadZone = 0.2f;
constexpr float cSaturation = 0.98f;

float ToVelocity( float deflection )
{
    const float beyond = std::clamp( std::abs( deflection ), cDeadZone, cSaturation ) - cDeadZone;
    return std::copysign( beyond / ( cSaturation - cDeadZone ), deflection );
}

} // namespace

void GamepadPointer::OnStick( const ControllerId& pad, std::uint32_t stick, float x, float y )
{
    if ( stick != PAD_LEFT )
        return;
    const Vector2 velocity( ToVelocity( x ), ToVelocity( -y ) );
    if ( velocity != Vector2() )
        m_steeringPad = pad;
    if ( pad == m_steeringPad )
        m_velocity = velocity;
}

void GamepadPointer::SetPosition( Vector2 position )
{
    ProcessEvents( 0 );
    m_position = position;
}

void GamepadPointer::Update( float seconds, Mouse& mouse )
{
    ProcessEvents( seconds );
    if ( mouse.GetMode() == MOUSE_MODE_RELATIVE )
        m_position = mouse.GetPosition(); // it was taken to the middle without an event
    if ( m_velocity == Vector2() || !mouse.IsVisible() || mouse.GetMode() == MOUSE_MODE_RELATIVE )
    {
        m_speed = {};
        return;
    }
    const Vector2 missing = m_velocity * g_speed.Get() - m_speed;
    const float gain = std::max( g_acceleration.Get() * seconds, 0.0f );
    m_speed += missing.Length() > gain ? missing * ( gain / missing.Length() ) : missing;

    const Vector2 size = mouse.GetWindowSize();
    const Vector2 place = m_position + m_speed * seconds * Vector2( size.y / size.x, 1 );
    m_position = { std::clamp( place.x, 0.0f, 1 - 1 / size.x ), std::clamp( place.y, 0.0f, 1 - 1 / size.y ) };
    mouse.SetPosition( m_position );
}

} // namespace Vorl
