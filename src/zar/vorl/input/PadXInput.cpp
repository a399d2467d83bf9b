#include <vorl/input/PadXInput.h>

#include <algorithm>

#include <platform/win32/Message.h>

#include <vorl/input/InputContext.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using namespace Pads;

namespace
{

/// In the order in which they are told.
constexpr struct Button
{
    InputCode code;
    std::uint16_t bit;
} cButtons[] = {
    { PAD_DPAD_UP, XINPUT_GAMEPAD_DPAD_UP },
    { PAD_DPAD_DOWN, XINPUT_GAMEPAD_DPAD_DOWN },
    { PAD_DPAD_RIGHT, XINPUT_GAMEPAD_DPAD_RIGHT },
    { PAD_DPAD_LEFT, XINPUT_GAMEPAD_DPAD_LEFT },
    { PAD_A, XINPUT_GAMEPAD_A },
    { PAD_B, XINPUT_GAMEPAD_B },
    { PAD_X, XINPUT_GAMEPAD_X },
    { PAD_Y, XINPUT_GAMEPAD_Y },
    { PAD_LEFT_THUMB, XINPUT_GAMEPAD_LEFT_THUMB },
    { PAD_RIGHT_THUMB, XINPUT_GAMEPAD_RIGHT_THUMB },
    { PAD_LEFT_SHOULDER, XINPUT_GAMEPAD_LEFT_SHOULDER },
    { PAD_RIGHT_SHOULDER, XINPUT_GAMEPAD_RIGHT_SHOULDER },
    { PAD_START, XINPUT_GAMEPAD_START },
    { PAD_BACK, XINPUT_GAMEPAD_BACK },
};

bool IsPulled( std::uint8_t trigger )
{
    return trigger > 128;
}

std::uint16_t ToMotorSpeed( float speed )
{
    return speed > 0 ? std::uint16_t( std::min( speed, 1.0f ) * 65535 ) : 0;
}

} // namespace

PadXInput::PadXInput( InputContext& context, ControllerId id )
    : Pad( context, id )
{
    CheckConnection();
}

Math::Vector2 PadXInput::GetStick( std::uint32_t stick ) const
{
    const auto [x, y] = m_state.sticks[stick != PAD_LEFT];
    return Math::Vector2( x, y ) / 32768;
}

bool PadXInput::IsButtonDown( std::uint32_t code ) const
{
    const Button* button = std::ranges::find( cButtons, code, &Button::code );
    return button != std::end( cButtons ) && ( m_state.buttons & button->bit );
}

float PadXInput::GetTrigger( std::uint32_t trigger ) const
{
    return m_state.triggers[trigger != PAD_LEFT] / 256.0f;
}

void PadXInput::SetVibration( float low, float high )
{
    const XINPUT_VIBRATION motors{ ToMotorSpeed( low ), ToMotorSpeed( high ) };
    if ( m_connected && XInputSetState( GetSlot(), &motors ) == ERROR_BUSY && IsLoggingEnabled() )
        LogWithLocation( Message( "Pad ", m_id.ToString().View(), " busy" ) );
}

void PadXInput::Poll()
{
    XINPUT_STATE state;
    const std::uint32_t result = XInputGetState( GetSlot(), &state );
    if ( result == ERROR_SUCCESS )
    {
        m_connected = true;
        Change( state );
    }
    else if ( result == ERROR_DEVICE_NOT_CONNECTED )
        ReleaseAll();
}

void PadXInput::Change( const XINPUT_STATE& state )
{
    const XINPUT_STATE old = std::exchange( m_state, state );
    for ( const bool down : { true, false } )
        for ( const auto [code, bit] : cButtons )
            if ( ( old.buttons ^ state.buttons ) & bit && bool( state.buttons & bit ) == down )
                m_context.DispatchKey( m_id, code, down );
    for ( const PadSide side : { PAD_LEFT, PAD_RIGHT } )
        if ( state.sticks[side] != old.sticks[side] )
            m_context.Dispatch( StickEvent{ m_id, side, GetStick( side ).x, GetStick( side ).y } );
    for ( const PadSide side : { PAD_LEFT, PAD_RIGHT } )
    {
        if ( state.triggers[side] != old.triggers[side] )
            m_context.Dispatch( TriggerEvent{ m_id, side, GetTrigger( side ) } );
        if ( const bool down = IsPulled( state.triggers[side] ); down != IsPulled( old.triggers[side] ) )
            m_context.DispatchKey( m_id, side == PAD_LEFT ? PAD_LEFT_TRIGGER : PAD_RIGHT_TRIGGER, down );
    }
}

void PadXInput::HandleWindowMessage( Win32::HWND, unsigned message )
{
    if ( message == Win32::WM_DEVICECHANGE )
        CheckConnection();
}

void PadXInput::CheckConnection()
{
    XINPUT_STATE unused;
    const std::uint32_t result = XInputGetState( GetSlot(), &unused );
    if ( result == ERROR_SUCCESS )
        m_connected = true;
    else if ( result == ERROR_DEVICE_NOT_CONNECTED )
        ReleaseAll();
    else if ( IsLoggingEnabled() )
        LogWithLocation( Message( m_id.ToString().View(), " returned error ", result ) );
}

void PadXInput::ReleaseAll()
{
    m_connected = false;
    Change( {} );
}

} // namespace Vorl
