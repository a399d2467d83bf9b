#pragma once

#include <cstdint>

#include <vorl/memory/RoundUp.h>

namespace Vorl
{

/// How the samples of a sound are laid out. Those of 8 bits are unsigned, those of 16 signed.
struct AudioFormat
{
    static constexpr std::uint16_t cPcm = 1;

    std::uint32_t freq = 1;
    std::uint16_t datatype = 0;
    std::uint8_t bitdepth = 0;
    std::uint8_t channels = 0;

    /// The bytes of one frame.
    std::int64_t GetAlignment() const { return bitdepth / 8 * channels; }

    std::int64_t GetBytesPerSecond() const { return freq * GetAlignment(); }

    std::int64_t RoundUpToFrames( std::int64_t bytes ) const
    {
        const std::int64_t frame = GetAlignment();
        return frame ? RoundUp( bytes, frame ) : 0;
    }

    std::int64_t GetSizeForMilliseconds( std::uint32_t milliseconds ) const
    {
        return RoundUpToFrames( std::int64_t( milliseconds * std::uint64_t( GetBytesPerSecond() ) / 1000 ) );
    }

    float GetSeconds( std::int64_t bytes ) const
    {
        return bytes ? float( bytes ) / float( GetBytesPerSecond() ) : 0;
    }

    bool operator==( const AudioFormat& ) const = default;
};

} // namespace Vorl
