#pragma once

#include <span>

#include <vorl/base/SmallVector.h>
#include <vorl/sound/detail/AudioFormat.h>

namespace Vorl
{

/// What a source sounds through while it plays: it feeds one submix, by a matrix from its channels to the
/// speakers. The device keeps voices for later sounds of a like format.
class AudioVoice
{
public:
    /// The flag of the voices of sounds that have a place.
    static constexpr std::uint8_t cPlaced = 1;

    /// What the device's thread has seen happen.
    struct Reports
    {
        std::uint32_t buffersEnded = 0;
        bool streamEnded = false;
    };

    AudioVoice(
        std::uint8_t submix, const AudioFormat& format, std::uint8_t channelsOut, std::uint8_t flags );
    virtual ~AudioVoice() = default;

    std::uint8_t GetSubmix() const { return m_submix; }

    /// The level from input i to output o stands at `o * inputs + i`.
    std::span<const float> GetOutputMatrix() const { return { m_matrix.data(), m_matrix.size() }; }

    /// Whether it can serve another sound; the rate does not matter.
    bool IsCompatible( const AudioFormat& format, std::uint8_t submix, std::uint8_t flags ) const;

    /// Fills the matrix for a sound that has no place.
    void ComputeOutputMatrix();

    /// Fills the matrix with one gain for each speaker, which the inputs share evenly.
    void SetSpeakerGains( std::span<const float> gains );

    /// Makes it ready for a sound of a compatible format; false for a rate that cannot be played.
    virtual bool Setup( const AudioFormat& format ) = 0;

    /// Stops, and drops what it holds.
    virtual void Reset() = 0;

    virtual void ApplyOutputMatrix() = 0;
    virtual void SetFrequencyRatio( float ratio ) = 0;

    /// Those since the last call.
    virtual Reports TakeReports() = 0;

protected:
    const std::uint8_t m_channelsIn;
    const std::uint8_t m_channelsOut;

private:
    const AudioFormat m_format;
    const std::uint8_t m_submix;
    const std::uint8_t m_flags;
    SmallVector<float, 16> m_matrix;
};

} // namespace Vorl
