#pragma once

#include <cstdint>

/// The calls by which the engine reaches game pads, under the names they have on Windows. The pads are in
/// memory, and tests handle them through GetHost (Host.h). Everything happens on one thread.
namespace Pads
{

inline constexpr std::uint32_t XUSER_MAX_COUNT = 4;

inline constexpr std::uint32_t ERROR_SUCCESS = 0;
inline constexpr std::uint32_t ERROR_BAD_ARGUMENTS = 160;
inline constexpr std::uint32_t ERROR_BUSY = 170;
inline constexpr std::uint32_t ERROR_DEVICE_NOT_CONNECTED = 1167;

enum : std::uint16_t
{
    XINPUT_GAMEPAD_DPAD_UP = 0x0001,
    XINPUT_GAMEPAD_DPAD_DOWN = 0x0002,
    XINPUT_GAMEPAD_DPAD_LEFT = 0x0004,
    XINPUT_GAMEPAD_DPAD_RIGHT = 0x0008,
    XINPUT_GAMEPAD_START = 0x0010,
    XINPUT_GAMEPAD_BACK = 0x0020,
    XINPUT_GAMEPAD_LEFT_THUMB = 0x0040,
    XINPUT_GAMEPAD_RIGHT_THUMB = 0x0080,
    XINPUT_GAMEPAD_LEFT_SHOULDER = 0x0100,
    XINPUT_GAMEPAD_RIGHT_SHOULDER = 0x0200,
    XINPUT_GAMEPAD_A = 0x1000,
    XINPUT_GAMEPAD_B = 0x2000,
    XINPUT_GAMEPAD_X = 0x4000,
    XINPUT_GAMEPAD_Y = 0x8000
};

struct XINPUT_STATE
{
    struct Stick
    {
        std::int16_t x = 0;
        std::int16_t y = 0;

        bool operator==( const Stick& ) const = default;
    };

    std::uint16_t buttons = 0;
    std::uint8_t triggers[2]{}; ///< left, right
    Stick sticks[2]{};          ///< left, right
};

struct XINPUT_VIBRATION
{
    std::uint16_t leftMotor = 0;
    std::uint16_t rightMotor = 0;

    bool operator==( const XINPUT_VIBRATION& ) const = default;
};

std::uint32_t XInputGetState( std::uint32_t slot, XINPUT_STATE* state );
std::uint32_t XInputSetState( std::uint32_t slot, const XINPUT_VIBRATION* vibration );

} // namespace Pads
