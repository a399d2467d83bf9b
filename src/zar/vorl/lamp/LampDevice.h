#pragma once

#include <cstdint>

namespace Vorl
{

struct LampColor
{
    std::uint8_t red = 0;
    std::uint8_t green = 0;
    std::uint8_t blue = 0;

    /// As devices are sent it.
    constexpr std::uint32_t Pack() const { return red | green << 8 | blue << 16; }
};

/// Something that lights up. It keeps the colours that were asked for last, and sends them in its next update.
class LampDevice
{
public:
    virtual ~LampDevice() = default;

    /// Sends the colours if they have changed.
    virtual void Update() = 0;

    /// One colour for all lights.
    virtual void SetColor( LampColor color ) = 0;

    /// By its virtual key. Keys that the device does not have change nothing.
    virtual void SetKeyColor( int key, LampColor color ) = 0;
};

} // namespace Vorl
