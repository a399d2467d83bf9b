#include <platform/xaudio2/detail/Send.h>

#include <algorithm>

namespace XAudio2
{

namespace
{

void AddGliding( const float* input, float* output, std::size_t frames, float from, float to )
{
    const float step = ( to - from ) / float( frames );
    Lanes gain = from + step * Lanes{ 1, 2, 3, 4 };
    for ( std::size_t at = 0; at < frames; at += cLanes, gain += step * cLanes )
        StoreLanes( output + at, LoadLanes( output + at ) + LoadLanes( input + at ) * gain );
}

/// Mono goes to both front speakers, everything goes into a single one, and otherwise each to its own.
float GetDefaultLevel( std::size_t input, std::size_t inputs, std::size_t output, std::size_t outputs )
{
    if ( outputs == 1 )
        return 1 / float( inputs );
    return ( inputs == 1 ? output < 2 : input == output ) ? 1.0f : 0.0f;
}

} // namespace

Send::Send( std::size_t inputs, std::size_t outputs )
    : m_inputs( inputs )
    , m_outputs( outputs )
    , m_levels( inputs * outputs )
    , m_gains( inputs * outputs )
    , m_filters( inputs )
{
    for ( std::size_t i = 0; i < m_levels.size(); ++i )
        m_levels[i] = GetDefaultLevel( i % inputs, inputs, i / inputs, outputs );
}

void Send::SetLevels( std::span<const float> levels )
{
    for ( std::size_t i = 0; i < levels.size(); ++i )
        m_levels[i].store( levels[i], std::memory_order_relaxed );
}

void Send::SetFilter( float frequency, float oneOverQ )
{
    m_frequency = frequency;
    m_oneOverQ = oneOverQ;
}

void Send::Mix( Planes& input, Planes& output, std::size_t frames, bool fadesOut )
{
    Filter( input, frames );
    const float volume = fadesOut ? 0.0f : m_volume.load();
    for ( std::size_t to = 0, i = 0; to < m_outputs; ++to )
        for ( std::size_t from = 0; from < m_inputs; ++from, ++i )
        {
            const float gain = volume * m_levels[i].load( std::memory_order_relaxed );
            const float before = m_glides ? m_gains[i] : gain;
            if ( before != 0 || gain != 0 )
                AddGliding( input[from], output[to], frames, before, gain );
            m_gains[i] = gain;
        }
    m_glides = true;
}

void Send::Restart()
{
    m_glides = false;
    std::ranges::fill( m_filters, FilterState() );
}

void Send::Filter( Planes& input, std::size_t frames )
{
    const float frequency = m_frequency;
    const float oneOverQ = m_oneOverQ;
    if ( frequency == 1 )
        return;
    for ( std::size_t channel = 0; channel < m_inputs; ++channel )
    {
        auto& [low, band] = m_filters[channel];
        for ( float& sample : std::span( input[channel], frames ) )
        {
            low += frequency * band;
            band += frequency * ( sample - low - oneOverQ * band );
            sample = low;
        }
    }
}

} // namespace XAudio2
