#include <platform/xaudio2/detail/Resampler.h>

#include <algorithm>

namespace XAudio2
{

namespace
{

/// Positions count frames, with 32 bits behind the point.
constexpr std::uint64_t cOneFrame = 1ull << 32;

using Fractions = std::uint32_t __attribute__( ( vector_size( 16 ) ) );
using Integers = std::int32_t __attribute__( ( vector_size( 16 ) ) );

/// The Catmull-Rom curve through each four samples, between their second and third.
void Interpolate(
    const float* input, std::uint64_t position, std::uint64_t step, float* output, std::size_t frames )
{
    Fractions fractions = std::uint32_t( position ) + std::uint32_t( step ) * Fractions{ 0, 1, 2, 3 };
    for ( std::size_t at = 0; at < frames; at += cLanes, fractions += std::uint32_t( step * cLanes ) )
    {
        Lanes windows[cLanes];
        for ( Lanes& window : windows )
        {
            window = LoadLanes( input + position / cOneFrame );
            position += step;
        }
        const Lanes low01 = __builtin_shufflevector( windows[0], windows[1], 0, 4, 1, 5 );
        const Lanes low23 = __builtin_shufflevector( windows[2], windows[3], 0, 4, 1, 5 );
        const Lanes high01 = __builtin_shufflevector( windows[0], windows[1], 2, 6, 3, 7 );
        const Lanes high23 = __builtin_shufflevector( windows[2], windows[3], 2, 6, 3, 7 );
        const Lanes a = __builtin_shufflevector( low01, low23, 0, 1, 4, 5 );
        const Lanes b = __builtin_shufflevector( low01, low23, 2, 3, 6, 7 );
        const Lanes c = __builtin_shufflevector( high01, high23, 0, 1, 4, 5 );
        const Lanes d = __builtin_shufflevector( high01, high23, 2, 3, 6, 7 );

        const Lanes t = __builtin_convertvector( Integers( fractions >> 1 ), Lanes ) * ( 2.0f / cOneFrame );
        StoreLanes( output + at,
            b + 0.5f * t * ( c - a + t * ( 2 * a - 5 * b + 4 * c - d + t * ( 3 * ( b - c ) + d - a ) ) ) );
    }
}

} // namespace

Resampler::Resampler( std::size_t channels )
    : m_windows( channels )
{
}

void Resampler::Run( BufferQueue& queue, double step, Planes& scratch, Planes& output, std::size_t frames )
{
    if ( IsDry() )
        Reset();
    const auto fixedStep = std::uint64_t( step * cOneFrame );
    const std::uint64_t end = m_fraction + frames * fixedStep;
    const std::size_t advance = end / cOneFrame;
    const std::size_t kept = IsDry() ? 1 : cWindow;
    const std::size_t wanted = advance + cWindow - kept;
    // The last lanes may reach beyond the block.
    const std::size_t room = ( end + cLanes * fixedStep ) / cOneFrame + cWindow;

    scratch.Shape( m_windows.size(), room );
    output.Shape( m_windows.size(), frames );
    const std::size_t read = queue.Read( scratch, kept, wanted );
    for ( std::size_t channel = 0; channel < m_windows.size(); ++channel )
    {
        float* input = scratch[channel];
        std::copy_n( m_windows[channel].begin(), kept, input );
        std::fill( input + kept + read, input + room, 0.0f );
        if ( fixedStep == cOneFrame && m_fraction == 0 )
            std::copy_n( input + 1, frames, output[channel] );
        else
            Interpolate( input, m_fraction, fixedStep, output[channel], frames );
        std::copy_n( input + advance, cWindow, m_windows[channel].begin() );
    }
    m_fraction = std::uint32_t( end );
    m_silentFrames = read ? wanted - read : m_silentFrames + wanted;
}

void Resampler::Reset()
{
    std::ranges::fill( m_windows, std::array<float, cWindow>() );
    m_fraction = 0;
    m_silentFrames = cWindow;
}

} // namespace XAudio2
