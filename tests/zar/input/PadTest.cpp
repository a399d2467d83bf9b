#include <vorl/input/Pad.h>

#include "Desk.h"

using namespace Pads;
using namespace Vorl;
using PadTest = Desk;

TEST_F( PadTest, XInputTellsChangesAndLetsGoWhenItIsPulledOut )
{
    XInputPad& pad = pads.PlugXInput( 2 );
    pad.state = { XINPUT_GAMEPAD_B | XINPUT_GAMEPAD_A, { 128, 129 }, { {}, { -32768, 16384 } } };
    EXPECT_EQ( Frame(), ( Texts{ "come 2", "down 260", "down 261", "stick 1 -1 0.5", "trigger 0 0.5",
                            "trigger 1 0.503906", "down 281" } ) );
    EXPECT_EQ( Frame(), Texts{} );

    Pad& known = *context->GetPad( { INPUT_DEVICE_PAD, 2 } );
    EXPECT_TRUE( known.IsButtonDown( PAD_B ) );
    known.SetVibration( 7, 0.5f );
    EXPECT_EQ( pad.motors, ( XINPUT_VIBRATION{ 65535, 32767 } ) );
    known.SetVibration( -1, NAN );
    EXPECT_EQ( pad.motors, XINPUT_VIBRATION() );

    pads.UnplugXInput( 2 );
    EXPECT_EQ( Frame(),
        ( Texts{ "up 260", "up 261", "stick 1 0 0", "trigger 0 0", "trigger 1 0", "up 281", "gone 2" } ) );
    EXPECT_EQ( context->GetController( { INPUT_DEVICE_PAD, 2 } ), nullptr );
}

TEST_F( PadTest, DirectInputOpensOnlyWhatIsLeftToIt )
{
    pads.PlugJoystick( 1, { .type = DI8DEVTYPE_KEYBOARD } );
    pads.PlugJoystick( 2, { .product = 0x05C4054C } );
    Joystick& wheel = pads.PlugJoystick( 3, { .type = DI8DEVTYPE_DRIVING, .rz = 1, .hat = 0 } );
    wheel.buttons[127] = true;
    EXPECT_EQ( Frame(), ( Texts{ "come 4294967299", "down 896", "down 256", "stick 1 0 -1" } ) );
    EXPECT_EQ( wheel.window, window );
    EXPECT_TRUE( context->GetPad( { INPUT_DEVICE_PAD, 4294967299 } )->IsButtonDown( 896 ) );

    wheel.acquired = false;
    wheel.hat = 4500;
    EXPECT_EQ( Frame(), Texts{ "up 256" } );
    Win32::SetFocus( nullptr ); // another program's window comes to the front
    EXPECT_EQ( Frame(), ( Texts{ "up 896", "stick 1 0 0" } ) );
    EXPECT_EQ( Frame(), Texts{} );
    Win32::SetFocus( window );
    EXPECT_EQ( Frame(), ( Texts{ "down 896", "stick 1 0 -1" } ) );
    pads.UnplugJoystick( 3 );
    EXPECT_EQ( Frame(), ( Texts{ "up 896", "stick 1 0 0", "gone 4294967299" } ) );
    EXPECT_EQ( pads.openDevices, 0 );
}

TEST_F( PadTest, ADirectInputPadThatFailsIsSilent )
{
    const std::pair<const char*, Texts> cases[] = {
        { "CreateDevice", { "PadDInputWin32 - Could not initialize gamepad device!" } },
        { "SetDataFormat", { "PadDInputWin32 - data format error!" } },
        { "DIPROP_BUFFERSIZE", { "PadDInputWin32 - Failed to set buffer size property" } },
        { "Acquire", {} },
    };
    for ( const auto& [call, lines] : cases )
    {
        reports.TakeLines();
        pads.failures = { { call, DIERR_INPUTLOST } };
        pads.PlugJoystick( 0, { .x = 1 } );
        EXPECT_EQ( Frame(), Texts{ "come 4294967296" } ) << call;
        EXPECT_EQ( reports.TakeLines(), lines );
        pads.UnplugJoystick( 0 );
        Frame();
    }
}

TEST_F( PadTest, AnAxisThatRefusesItsRangeRests )
{
    pads.failures = { { "DIPROP_RANGE", DIERR_INVALIDPARAM } };
    pads.PlugJoystick( 0, { .hat = 0 } );
    EXPECT_EQ( Frame(), ( Texts{ "come 4294967296", "down 256" } ) );
}
