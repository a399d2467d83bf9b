#pragma once

#include <array>
#include <bitset>
#include <map>
#include <optional>

#include <platform/pads/DirectInput.h>
#include <platform/pads/XInput.h>

namespace Pads
{

/// A pad in a slot of XInput. DirectInput lists it too, but cannot open it.
struct XInputPad
{
    XINPUT_STATE state;
    XINPUT_VIBRATION motors;
    std::uint32_t product = 0x028E045E; ///< the product id * 65536 + the vendor id
};

/// A device of DirectInput.
struct Joystick
{
    std::uint32_t type = DI8DEVTYPE_GAMEPAD;
    std::uint32_t product = 0x00011234;

    // From -1 to 1.
    float x = 0;
    float y = 0;
    float z = 0;
    float rz = 0;
    std::uint32_t hat = cHatCentred;
    std::bitset<128> buttons;

    // What the program has set. Clearing `acquired` takes the device from it.
    bool acquired = false;
    Win32::HWND window = nullptr;
    std::uint32_t cooperativeLevel = 0;
    std::uint32_t bufferSize = 0;
};

/// The pads behind the calls. Plugging one in or out posts WM_DEVICECHANGE to every window.
///
///     Host& host = GetHost();
///     host.Reset();
///     XInputPad& pad = host.PlugXInput( 0 );
///     pad.state.buttons = XINPUT_GAMEPAD_A;
///     host.failures["XInputSetState"] = ERROR_BUSY;
struct Host
{
    XInputPad& PlugXInput( std::uint32_t slot );
    void UnplugXInput( std::uint32_t slot );

    /// The instance is the first word of the device's GUID.
    Joystick& PlugJoystick( std::uint32_t instance, Joystick joystick = {} );
    void UnplugJoystick( std::uint32_t instance );

    void Reset();

    /// What a call is set to answer, or 0.
    HRESULT ResultOf( std::string_view call ) const;

    /// What calls answer in place of doing their work, by their names; SetProperty by that of its property.
    std::map<std::string, HRESULT, std::less<>> failures;

    std::array<std::optional<XInputPad>, XUSER_MAX_COUNT> slots;
    std::map<std::uint32_t, Joystick> joysticks;
    std::vector<std::string> otherDeviceIds; ///< of devices that are no pads
    int openDevices = 0;
};

Host& GetHost();

} // namespace Pads
