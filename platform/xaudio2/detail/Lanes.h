#pragma once

#include <cstddef>
#include <cstring>
#include <vector>

namespace XAudio2
{

/// Four samples that are computed at once.
using Lanes = float __attribute__( ( vector_size( 16 ) ) );
inline constexpr std::size_t cLanes = 4;

inline Lanes LoadLanes( const float* samples )
{
    Lanes lanes;
    std::memcpy( &lanes, samples, sizeof lanes );
    return lanes;
}

inline void StoreLanes( float* samples, Lanes lanes )
{
    std::memcpy( samples, &lanes, sizeof lanes );
}

/// A block of sound, one channel after the other. Each has room for whole lanes, so loops need no last step.
class Planes
{
public:
    /// What it holds afterwards is undefined.
    void Shape( std::size_t channels, std::size_t frames )
    {
        m_stride = ( frames + cLanes - 1 ) / cLanes * cLanes;
        if ( m_samples.size() < channels * m_stride )
            m_samples.resize( channels * m_stride );
    }

    void Clear() { std::fill( m_samples.begin(), m_samples.end(), 0.0f ); }

    float* operator[]( std::size_t channel ) { return m_samples.data() + channel * m_stride; }

private:
    std::vector<float> m_samples;
    std::size_t m_stride = 0;
};

} // namespace XAudio2
