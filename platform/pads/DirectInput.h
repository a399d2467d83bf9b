#pragma once

#include <compare>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include <platform/win32/Types.h>

/// DirectInput 8, which reaches every kind of game controller. Its objects are released with their pointers.
namespace Pads
{

using HRESULT = std::int32_t; ///< negative for a failure

inline constexpr HRESULT DIERR_OTHERAPPHASPRIO = HRESULT( 0x80070005 );
inline constexpr HRESULT DIERR_NOTACQUIRED = HRESULT( 0x8007000C );
inline constexpr HRESULT DIERR_INPUTLOST = HRESULT( 0x8007001E );
inline constexpr HRESULT DIERR_INVALIDPARAM = HRESULT( 0x80070057 );
inline constexpr HRESULT DIERR_UNPLUGGED = HRESULT( 0x80040209 );

inline constexpr std::uint32_t DIRECTINPUT_VERSION = 0x0800;
inline constexpr std::uint32_t DI8DEVCLASS_ALL = 0;
inline constexpr std::uint32_t DIEDFL_ATTACHEDONLY = 1;
inline constexpr std::uint32_t DISCL_EXCLUSIVE = 1;
inline constexpr std::uint32_t DISCL_FOREGROUND = 4;
inline constexpr std::uint32_t DIDFT_AXIS = 0x3;
inline constexpr std::uint32_t DIDFT_BUTTON = 0xC;

/// The low byte of a device's type.
enum : std::uint32_t
{
    DI8DEVTYPE_MOUSE = 18,
    DI8DEVTYPE_KEYBOARD = 19,
    DI8DEVTYPE_JOYSTICK = 20,
    DI8DEVTYPE_GAMEPAD = 21,
    DI8DEVTYPE_DRIVING = 22,
    DI8DEVTYPE_FLIGHT = 23,
    DI8DEVTYPE_1STPERSON = 24
};

/// Only the first word tells devices apart here.
struct GUID
{
    std::uint32_t Data1 = 0;

    auto operator<=>( const GUID& ) const = default;
};

struct DIDEVICEINSTANCE
{
    GUID instance;
    GUID product; ///< the product id * 65536 + the vendor id
    std::uint32_t type = 0;
};

/// An axis or a button.
struct DIDEVICEOBJECTINSTANCE
{
    std::uint32_t id; ///< holds the bits of its kind, DIDFT_AXIS or DIDFT_BUTTON
};

inline constexpr std::uint32_t cHatCentred = 0xFFFFFFFF;

struct DIJOYSTATE2
{
    std::int32_t lX = 0;
    std::int32_t lY = 0;
    std::int32_t lZ = 0;
    std::int32_t lRz = 0;
    std::uint32_t rgdwPOV[4]{
        cHatCentred, cHatCentred, cHatCentred, cHatCentred }; ///< hundredths of a degree
    std::uint8_t rgbButtons[128]{};                           ///< the top bit: down
};

enum DIDATAFORMAT
{
    c_dfDIJoystick2
};

/// A property of the whole device.
struct DIPROP_BUFFERSIZE
{
    std::uint32_t size;
};

/// What an axis reports at its two ends; 0 and 65535 until it is set.
struct DIPROP_RANGE
{
    std::uint32_t objectId;
    std::int32_t minimum;
    std::int32_t maximum;
};

/// It can be read while it is acquired, and acquired once it has its format.
class IDirectInputDevice8W
{
public:
    virtual ~IDirectInputDevice8W() = default;

    virtual HRESULT SetDataFormat( DIDATAFORMAT format ) = 0;
    virtual HRESULT SetCooperativeLevel( Win32::HWND window, std::uint32_t flags ) = 0;
    virtual HRESULT SetProperty( const DIPROP_BUFFERSIZE& property ) = 0;
    virtual HRESULT SetProperty( const DIPROP_RANGE& property ) = 0;

    /// Goes on while `visit` answers true.
    virtual HRESULT EnumObjects( const std::function<bool( const DIDEVICEOBJECTINSTANCE& )>& visit ) = 0;

    virtual HRESULT Acquire() = 0;
    virtual HRESULT Unacquire() = 0;
    virtual HRESULT Poll() = 0;
    virtual HRESULT GetDeviceState( DIJOYSTATE2* state ) = 0;
};

class IDirectInput8W
{
public:
    /// Goes on while `visit` answers true.
    HRESULT EnumDevices( std::uint32_t deviceClass,
        const std::function<bool( const DIDEVICEINSTANCE& )>& visit, std::uint32_t flags );
    HRESULT CreateDevice( GUID instance, std::unique_ptr<IDirectInputDevice8W>* device );
};

HRESULT DirectInput8Create( std::uint32_t version, std::unique_ptr<IDirectInput8W>* directInput );

/// The ids of the machine's devices, such as "HID\VID_045E&PID_028E&IG_00". Those that XInput drives hold
/// "IG_". None when the query fails.
std::vector<std::string> QueryDeviceIds();

} // namespace Pads
