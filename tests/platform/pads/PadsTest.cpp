#include <gtest/gtest.h>

#include <platform/pads/Host.h>

using namespace Pads;

TEST( Pads, ASlotAnswersWhileAPadIsInIt )
{
    Host& host = GetHost();
    host.Reset();
    XINPUT_STATE state;
    EXPECT_EQ( XInputGetState( 2, &state ), ERROR_DEVICE_NOT_CONNECTED );

    XInputPad& pad = host.PlugXInput( 2 );
    pad.state.buttons = XINPUT_GAMEPAD_A;
    EXPECT_EQ( XInputGetState( 2, &state ), ERROR_SUCCESS );
    EXPECT_EQ( state.buttons, XINPUT_GAMEPAD_A );

    const XINPUT_VIBRATION motors{ 1, 2 };
    host.failures["XInputSetState"] = ERROR_BUSY;
    EXPECT_EQ( XInputSetState( 2, &motors ), ERROR_BUSY );
    EXPECT_EQ( pad.motors, XINPUT_VIBRATION{} );

    host.PlugJoystick( 7, { .product = 0x09CC054C } );
    EXPECT_EQ( QueryDeviceIds(),
        ( std::vector<std::string>{ "HID\\VID_054C&PID_09CC", "HID\\VID_045E&PID_028E&IG_00" } ) );
}

TEST( Pads, AJoystickIsReadInItsRangesOnceItIsAcquired )
{
    Host& host = GetHost();
    host.Reset();
    host.PlugJoystick( 7, { .x = 0.25f, .y = -1, .buttons = 0b10 } );

    std::unique_ptr<IDirectInput8W> directInput;
    std::unique_ptr<IDirectInputDevice8W> device;
    ASSERT_EQ( DirectInput8Create( DIRECTINPUT_VERSION, &directInput ), 0 );
    ASSERT_EQ( directInput->CreateDevice( { 7 }, &device ), 0 );
    EXPECT_LT( device->Acquire(), 0 );
    device->SetDataFormat( c_dfDIJoystick2 );
    device->EnumObjects(
        [&]( const DIDEVICEOBJECTINSTANCE& object )
        {
            return !( object.id & DIDFT_AXIS ) ||
                   device->SetProperty( DIPROP_RANGE{ object.id, -1000, 1000 } ) == 0;
        } );
    EXPECT_EQ( device->Poll(), DIERR_NOTACQUIRED );
    ASSERT_EQ( device->Acquire(), 0 );

    DIJOYSTATE2 state;
    ASSERT_EQ( device->GetDeviceState( &state ), 0 );
    EXPECT_EQ( std::tuple( state.lX, state.lY, state.lZ, state.rgbButtons[0], state.rgbButtons[1] ),
        std::tuple( 250, -1000, 0, 0, 0x80 ) );

    host.UnplugJoystick( 7 );
    EXPECT_EQ( device->GetDeviceState( &state ), DIERR_INPUTLOST );
}
