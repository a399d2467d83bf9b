#include <vorl/sound/detail/SpatialMix.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include <vorl/report/Report.h>
#include <vorl/sound/detail/DistanceCurve.h>

namespace Vorl
{

namespace
{

constexpr float cPi = std::numbers::pi_v<float>;

struct Speaker
{
    float degrees; ///< 0 is ahead, and the left is negative
    std::size_t channel;
};

constexpr Speaker cFour[] = { { -150, 2 }, { -30, 0 }, { 30, 1 }, { 150, 3 } };
constexpr Speaker cFive[] = { { -150, 3 }, { -30, 0 }, { 0, 2 }, { 30, 1 }, { 150, 4 } };
constexpr Speaker cSix[] = { { -150, 4 }, { -30, 0 }, { 0, 2 }, { 30, 1 }, { 150, 5 } };
constexpr Speaker cSeven[] = { { -180, 6 }, { -90, 4 }, { -30, 0 }, { 0, 2 }, { 30, 1 }, { 90, 5 } };
constexpr Speaker cEight[] = {
    { -150, 4 }, { -90, 6 }, { -30, 0 }, { 0, 2 }, { 30, 1 }, { 90, 7 }, { 150, 5 } };

constexpr std::size_t cFewestInRing = 4;
constexpr std::span<const Speaker> cRings[] = { cFour, cFive, cSix, cSeven, cEight };

} // namespace

std::optional<SpatialMix::Gains> SpatialMix::ComputeGains(
    const Math::Vector3& position, const DistanceCurve& curve ) const
{
    if ( channels < 1 || channels > cMaxChannels )
        VORL_ABORT( "Unsupported audio channels count" );

    const bool isAlone = listeners.size() == 1;
    Gains sum{};
    for ( const AudioListener& listener : listeners )
    {
        const Math::Vector3 local =
            Math::RotateVector( listener.orientation.Conjugate(), position - listener.position );
        if ( isAlone && local.Length() == 0 )
            return std::nullopt;
        const Gains gains = ComputeListenerGains( local, curve );
        for ( std::size_t channel = 0; channel < channels; ++channel )
            sum[channel] += isAlone ? gains[channel] : gains[channel] / 2;
    }
    return sum;
}

SpatialMix::Gains SpatialMix::ComputeOverheadGains() const
{
    return ComputeListenerGains( {}, DistanceCurveNull() );
}

SpatialMix::Gains SpatialMix::ComputeListenerGains(
    const Math::Vector3& local, const DistanceCurve& curve ) const
{
    Gains gains{};
    const float distance = local.Length();
    if ( !std::isfinite( distance ) )
        return gains;

    const float gain = curve.Evaluate( distance );
    const float least = Math::cLengthEpsilon * ( distance > Math::cLengthEpsilon ? distance : 1 );
    if ( std::abs( local.x ) <= least && std::abs( local.z ) <= least )
    {
        gains.fill( gain / GetMainChannelCount() );
        SetLowFrequencyGain( gains, gain );
    }
    else
        Pan( gains, std::atan2( local.z, local.x ), gain );
    BlendNearField( gains, distance );
    return gains;
}

void SpatialMix::Pan( Gains& gains, float angle, float gain ) const
{
    if ( channels == 1 )
        gains[0] = gain;
    else if ( channels < cFewestInRing )
    {
        // What is behind sounds like its mirror image ahead.
        const float ahead = std::abs( angle ) > cPi / 2 ? std::copysign( cPi, angle ) - angle : angle;
        const float right = ahead / cPi + 0.5f;
        gains = { ( 1 - right ) * gain, right * gain, gain };
    }
    else
        PanToSpeakers( gains, angle, gain );
}

void SpatialMix::PanToSpeakers( Gains& gains, float angle, float gain ) const
{
    const std::span<const Speaker> ring = cRings[channels - cFewestInRing];
    const float degrees = angle * 180 / cPi;
    const std::size_t next = std::ranges::upper_bound( ring, degrees, {}, &Speaker::degrees ) - ring.begin();
    const Speaker& from = ring[( next + ring.size() - 1 ) % ring.size()];
    const Speaker& to = ring[next % ring.size()];

    const auto clockwiseTo = [&]( float end )
    { return end - from.degrees + ( end < from.degrees ? 360 : 0 ); };
    const float ratio = clockwiseTo( degrees ) / clockwiseTo( to.degrees );
    gains[from.channel] = ( 1 - ratio ) * gain;
    gains[to.channel] = ratio * gain;
    SetLowFrequencyGain( gains, gain );
}

void SpatialMix::SetLowFrequencyGain( Gains& gains, float gain ) const
{
    if ( lowFrequencyChannel != cNoChannel )
        gains[lowFrequencyChannel] = gain * 0.5f * lowFrequencyLevel;
}

void SpatialMix::BlendNearField( Gains& gains, float distance ) const
{
    const auto [inner, outer] = nearField;
    if ( !( distance < outer ) )
        return;
    float mean = 0;
    for ( int channel = 0; channel < int( channels ); ++channel )
        if ( channel != lowFrequencyChannel )
            mean += gains[channel] / GetMainChannelCount();

    const float direction = distance >= inner ? ( distance - inner ) / ( outer - inner ) : 0;
    for ( int channel = 0; channel < int( channels ); ++channel )
        if ( channel != lowFrequencyChannel )
            gains[channel] = std::lerp( mean, gains[channel], direction );
}

} // namespace Vorl
