#include <platform/pads/DirectInput.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

#include <platform/pads/Host.h>
#include <platform/win32/Host.h>

namespace Pads
{
namespace
{

struct Axis
{
    float Joystick::*position;
    std::int32_t DIJOYSTATE2::*value;
};

constexpr Axis cAxes[] = { { &Joystick::x, &DIJOYSTATE2::lX }, { &Joystick::y, &DIJOYSTATE2::lY },
    { &Joystick::z, &DIJOYSTATE2::lZ }, { &Joystick::rz, &DIJOYSTATE2::lRz } };

/// An object's number stands above the bits of its kind.
constexpr int cObjectNumberShift = 8;
constexpr std::uint8_t cButtonDown = 0x80;

/// A pad of XInput is also listed here; its instance is this plus its slot.
constexpr std::uint32_t cFirstSlotInstance = 0xFFFFFF00;

/// As the program asked for it, another one in front has the device.
bool IsTakenAway( const Joystick& joystick )
{
    return joystick.cooperativeLevel & DISCL_FOREGROUND && !Win32::GetHost().focus;
}

class Device final : public IDirectInputDevice8W
{
public:
    explicit Device( std::uint32_t instance )
        : m_instance( instance )
    {
        ++GetHost().openDevices;
    }

    ~Device() override { --GetHost().openDevices; }

    HRESULT SetDataFormat( DIDATAFORMAT ) override
    {
        return Change( __func__, [&]( Joystick& ) { m_hasFormat = true; } );
    }

    HRESULT SetCooperativeLevel( Win32::HWND window, std::uint32_t flags ) override
    {
        return Change( __func__,
            [&]( Joystick& joystick )
            {
                joystick.window = window;
                joystick.cooperativeLevel = flags;
            } );
    }

    HRESULT SetProperty( const DIPROP_BUFFERSIZE& property ) override
    {
        return Change(
            "DIPROP_BUFFERSIZE", [&]( Joystick& joystick ) { joystick.bufferSize = property.size; } );
    }

    HRESULT SetProperty( const DIPROP_RANGE& property ) override
    {
        const std::size_t axis = property.objectId >> cObjectNumberShift;
        if ( !( property.objectId & DIDFT_AXIS ) || axis >= std::size( cAxes ) )
            return DIERR_INVALIDPARAM;
        return Change( "DIPROP_RANGE",
            [&]( Joystick& ) {
                m_ranges[axis] = { property.minimum, property.maximum };
            } );
    }

    HRESULT EnumObjects( const std::function<bool( const DIDEVICEOBJECTINSTANCE& )>& visit ) override
    {
        return Change( __func__,
            [&]( Joystick& )
            {
                if ( !visit( { DIDFT_BUTTON } ) )
                    return;
                for ( std::uint32_t axis = 0; axis < std::size( cAxes ); ++axis )
                    if ( !visit( { axis << cObjectNumberShift | DIDFT_AXIS } ) )
                        return;
            } );
    }

    HRESULT Acquire() override
    {
        if ( !m_hasFormat )
            return DIERR_INVALIDPARAM;
        if ( Find() && IsTakenAway( *Find() ) )
            return DIERR_OTHERAPPHASPRIO;
        return Change( __func__, []( Joystick& joystick ) { joystick.acquired = true; } );
    }

    HRESULT Unacquire() override
    {
        return Change( __func__, []( Joystick& joystick ) { joystick.acquired = false; } );
    }

    HRESULT Poll() override { return CheckAcquired( __func__ ); }

    HRESULT GetDeviceState( DIJOYSTATE2* state ) override
    {
        if ( const HRESULT failure = CheckAcquired( __func__ ) )
            return failure;
        const Joystick& joystick = *Find();
        *state = {};
        for ( std::size_t axis = 0; axis < std::size( cAxes ); ++axis )
        {
            const double share = ( std::clamp( joystick.*cAxes[axis].position, -1.0f, 1.0f ) + 1.0 ) / 2;
            state->*cAxes[axis].value = std::int32_t(
                std::lround( std::lerp( m_ranges[axis].minimum, m_ranges[axis].maximum, share ) ) );
        }
        state->rgdwPOV[0] = joystick.hat;
        for ( std::size_t button = 0; button < joystick.buttons.size(); ++button )
            state->rgbButtons[button] = joystick.buttons[button] ? cButtonDown : 0;
        return 0;
    }

private:
    struct Range
    {
        std::int32_t minimum = 0;
        std::int32_t maximum = 65535;
    };

    Joystick* Find() const
    {
        const auto found = GetHost().joysticks.find( m_instance );
        return found != GetHost().joysticks.end() ? &found->second : nullptr;
    }

    template<class Work>
    HRESULT Change( const char* call, Work work )
    {
        const HRESULT result = Find() ? GetHost().ResultOf( call ) : DIERR_UNPLUGGED;
        if ( result == 0 )
            work( *Find() );
        return result;
    }

    HRESULT CheckAcquired( const char* call ) const
    {
        Joystick* const joystick = Find();
        if ( !joystick )
            return DIERR_INPUTLOST;
        joystick->acquired &= !IsTakenAway( *joystick );
        return joystick->acquired ? GetHost().ResultOf( call ) : DIERR_NOTACQUIRED;
    }

    std::uint32_t m_instance;
    bool m_hasFormat = false;
    Range m_ranges[std::size( cAxes )];
};

std::vector<DIDEVICEINSTANCE> ListDevices()
{
    const Host& host = GetHost();
    std::vector<DIDEVICEINSTANCE> devices;
    for ( const auto& [instance, joystick] : host.joysticks )
        devices.push_back( { { instance }, { joystick.product }, joystick.type } );
    for ( std::uint32_t slot = 0; slot < XUSER_MAX_COUNT; ++slot )
        if ( host.slots[slot] )
            devices.push_back(
                { { cFirstSlotInstance + slot }, { host.slots[slot]->product }, DI8DEVTYPE_GAMEPAD } );
    return devices;
}

} // namespace

HRESULT IDirectInput8W::EnumDevices(
    std::uint32_t, const std::function<bool( const DIDEVICEINSTANCE& )>& visit, std::uint32_t )
{
    if ( const HRESULT failure = GetHost().ResultOf( __func__ ) )
        return failure;
    for ( const DIDEVICEINSTANCE& device : ListDevices() )
        if ( !visit( device ) )
            break;
    return 0;
}

HRESULT IDirectInput8W::CreateDevice( GUID instance, std::unique_ptr<IDirectInputDevice8W>* device )
{
    if ( const HRESULT failure = GetHost().ResultOf( __func__ ) )
        return failure;
    if ( !GetHost().joysticks.contains( instance.Data1 ) )
        return DIERR_UNPLUGGED;
    *device = std::make_unique<Device>( instance.Data1 );
    return 0;
}

HRESULT DirectInput8Create( std::uint32_t, std::unique_ptr<IDirectInput8W>* directInput )
{
    const HRESULT result = GetHost().ResultOf( __func__ );
    if ( result == 0 )
        *directInput = std::make_unique<IDirectInput8W>();
    return result;
}

std::vector<std::string> QueryDeviceIds()
{
    if ( GetHost().ResultOf( __func__ ) )
        return {};
    std::vector<std::string> ids = GetHost().otherDeviceIds;
    for ( const DIDEVICEINSTANCE& device : ListDevices() )
    {
        char id[32];
        std::snprintf( id, sizeof( id ), "HID\\VID_%04X&PID_%04X%s", device.product.Data1 & 0xFFFF,
            device.product.Data1 >> 16, device.instance.Data1 >= cFirstSlotInstance ? "&IG_00" : "" );
        ids.push_back( id );
    }
    return ids;
}

} // namespace Pads
