#include <vorl/input/PadDInput.h>

#include <algorithm>
#include <charconv>

#include <platform/win32/Message.h>

#include <vorl/input/InputContext.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using namespace Pads;

namespace
{

/// In the index of an id, above the first word of the device's GUID.
constexpr std::uint64_t cDirectInputBit = std::uint64_t( 1 ) << 32;

constexpr std::uint32_t VORL_PAD_STICK_NUMBER_WIN32 = 2;
constexpr std::int32_t cAxisRange = 1000;
constexpr std::uint32_t cBufferSize = 124;

/// Its pads are left alone, as those of XInput are.
constexpr std::uint32_t cExcludedVendor = 0x054C;

constexpr struct
{
    std::uint32_t angle;
    InputCode code;
} cHat[] = {
    { 0, PAD_DPAD_UP }, { 9000, PAD_DPAD_RIGHT }, { 18000, PAD_DPAD_DOWN }, { 27000, PAD_DPAD_LEFT } };

/// Nothing for a hat that rests or points between two directions.
Optional<InputCode> GetHatCode( const DIJOYSTATE2& state )
{
    for ( const auto [angle, code] : cHat )
        if ( angle == state.rgdwPOV[0] )
            return code;
    return {};
}

bool IsDown( const DIJOYSTATE2& state, std::uint32_t button )
{
    return button < std::size( state.rgbButtons ) && ( state.rgbButtons[button] & 0x80 );
}

/// An axis that has refused its range goes up to 65535, and counts as resting.
std::int32_t KeepInRange( std::int32_t axis )
{
    return axis >= -cAxisRange && axis <= cAxisRange ? axis : 0;
}

Math::Vector2 ReadStick( const DIJOYSTATE2& state, std::uint32_t stick )
{
    const bool isLeft = stick == PAD_LEFT;
    return Math::Vector2( float( KeepInRange( isLeft ? state.lX : state.lZ ) ),
               float( -KeepInRange( isLeft ? state.lY : state.lRz ) ) ) /
           cAxisRange;
}

/// The four hexadecimal digits after a key in a device's id, or 0.
std::uint32_t ReadIdNumber( std::string_view id, std::string_view key )
{
    std::uint32_t number = 0;
    if ( const std::size_t place = id.find( key ); place != id.npos )
    {
        const std::string_view digits = id.substr( place + key.size(), 4 );
        std::from_chars( digits.data(), digits.data() + digits.size(), number, 16 );
    }
    return number;
}

/// The products that are not opened here, each as product id * 65536 + vendor id.
Vector<std::uint32_t> ListXInputVidPids()
{
    Vector<std::uint32_t> products;
    for ( const std::string& id : QueryDeviceIds() )
        if ( const std::uint32_t vendor = ReadIdNumber( id, "VID_" );
             vendor == cExcludedVendor || id.find( "IG_" ) != id.npos )
            products.push_back( ReadIdNumber( id, "PID_" ) << 16 | vendor );
    return products;
}

bool Succeeds(
    HRESULT result, const char* complaint, std::source_location place = std::source_location::current() )
{
    if ( result < 0 && IsLoggingEnabled() )
        LogWithLocation( complaint, place );
    return result >= 0;
}

} // namespace

void PadDInput::Discover( IDirectInput8W& directInput, Vector<ControllerId>& ids )
{
    const Vector<std::uint32_t> excluded = ListXInputVidPids();
    const auto add = [&]( const DIDEVICEINSTANCE& device )
    {
        const std::uint32_t kind = device.type & 0xFF;
        if ( kind >= DI8DEVTYPE_JOYSTICK && kind <= DI8DEVTYPE_1STPERSON &&
             std::find( excluded.begin(), excluded.end(), device.product.Data1 ) == excluded.end() )
            ids.push_back( { INPUT_DEVICE_PAD, cDirectInputBit | device.instance.Data1 } );
        return true;
    };
    directInput.EnumDevices( DI8DEVCLASS_ALL, add, DIEDFL_ATTACHEDONLY );
}

bool PadDInput::Drives( const ControllerId& id )
{
    return id.index & cDirectInputBit;
}

PadDInput::PadDInput(
    InputContext& context, ControllerId id, IDirectInput8W& directInput, Win32::HWND window )
    : Pad( context, id )
{
    Succeeds( directInput.CreateDevice( { std::uint32_t( id.index ) }, &m_device ),
        "PadDInputWin32 - Could not initialize gamepad device!" );
    if ( window )
        Setup( window );
}

PadDInput::~PadDInput()
{
    if ( m_device )
        m_device->Unacquire();
}

void PadDInput::HandleWindowMessage( Win32::HWND window, unsigned message )
{
    if ( message == Win32::WM_CREATE )
        Setup( window );
}

void PadDInput::Setup( Win32::HWND window )
{
    const auto setRange = [this]( const DIDEVICEOBJECTINSTANCE& object )
    {
        return !( object.id & DIDFT_AXIS ) ||
               m_device->SetProperty( DIPROP_RANGE{ object.id, -cAxisRange, cAxisRange } ) >= 0;
    };
    m_isSetUp =
        m_device &&
        Succeeds( m_device->SetDataFormat( c_dfDIJoystick2 ), "PadDInputWin32 - data format error!" ) &&
        Succeeds( m_device->SetCooperativeLevel( window, DISCL_EXCLUSIVE | DISCL_FOREGROUND ),
            "PadDInputWin32 - failed to set cooperation level!" ) &&
        Succeeds( m_device->SetProperty( DIPROP_BUFFERSIZE{ cBufferSize } ),
            "PadDInputWin32 - Failed to set buffer size property" ) &&
        Succeeds( m_device->EnumObjects( setRange ), "PadDInputWin32 - Failed to enumerate objects" );
}

Math::Vector2 PadDInput::GetStick( std::uint32_t padStick ) const
{
    VORL_ASSERT( padStick < VORL_PAD_STICK_NUMBER_WIN32 );
    return padStick < VORL_PAD_STICK_NUMBER_WIN32 ? ReadStick( m_state, padStick ) : Math::Vector2();
}

bool PadDInput::IsButtonDown( std::uint32_t code ) const
{
    return GetHatCode( m_state ) == code || IsDown( m_state, code - JOYSTICK_FIRST_BUTTON );
}

void PadDInput::Poll()
{
    // Without their range the axes of a pad at rest would read as 32.
    if ( !m_isSetUp )
        return;
    if ( m_device->Poll() < 0 )
    {
        m_device->Acquire();
        m_device->Poll();
    }
    if ( DIJOYSTATE2 state; m_device->GetDeviceState( &state ) >= 0 )
        Change( state );
    else
        ReleaseAll(); // it belongs to another window, or is gone
}

void PadDInput::Change( const DIJOYSTATE2& state )
{
    const DIJOYSTATE2 old = std::exchange( m_state, state );
    for ( std::uint32_t button = 0; button < std::size( state.rgbButtons ); ++button )
        if ( IsDown( state, button ) != IsDown( old, button ) )
            m_context.DispatchKey( m_id, JOYSTICK_FIRST_BUTTON + button, IsDown( state, button ) );
    if ( const Optional<InputCode> before = GetHatCode( old ), now = GetHatCode( state ); now != before )
    {
        if ( before )
            m_context.DispatchKey( m_id, *before, false );
        if ( now )
            m_context.DispatchKey( m_id, *now, true );
    }
    for ( const PadSide side : { PAD_LEFT, PAD_RIGHT } )
        if ( const Math::Vector2 stick = ReadStick( state, side ); stick != ReadStick( old, side ) )
            m_context.Dispatch( StickEvent{ m_id, side, stick.x, stick.y } );
}

} // namespace Vorl
