#pragma once

#include <array>
#include <optional>

#include <vorl/sound/AudioListener.h>

namespace Vorl
{

class DistanceCurve;

/// How loud a sound at a place is on each speaker, for whoever listens.
struct SpatialMix
{
    static constexpr std::size_t cMaxChannels = 8;
    static constexpr int cNoChannel = -1;

    using Gains = std::array<float, cMaxChannels>;

    /// Silence without a listener; of several, each adds half of what it hears. Nothing for a sound that is exactly at
    /// the only one, as it has no direction.
    std::optional<Gains> ComputeGains( const Math::Vector3& position, const DistanceCurve& curve ) const;

    /// Those of a sound overhead at no distance.
    Gains ComputeOverheadGains() const;

    AudioListeners listeners;
    AudioNearField nearField;
    std::uint32_t channels = 0;
    int lowFrequencyChannel = cNoChannel;
    float lowFrequencyLevel = 0.5f;

private:
    Gains ComputeListenerGains( const Math::Vector3& local, const DistanceCurve& curve ) const;
    void Pan( Gains& gains, float angle, float gain ) const;
    void PanToSpeakers( Gains& gains, float angle, float gain ) const;
    void BlendNearField( Gains& gains, float distance ) const;
    void SetLowFrequencyGain( Gains& gains, float gain ) const;

    float GetMainChannelCount() const { return float( channels - ( lowFrequencyChannel != cNoChannel ) ); }
};

} // namespace Vorl
