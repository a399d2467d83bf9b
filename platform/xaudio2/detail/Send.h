#pragma once

#include <atomic>
#include <span>

#include <platform/xaudio2/detail/Lanes.h>

namespace XAudio2
{

/// The way from a voice to its destination: filter, volume and matrix. Any thread sets them without a lock; the
/// mixing thread glides from the gains of the last block to those that it finds.
class Send
{
public:
    Send( std::size_t inputs, std::size_t outputs );

    std::size_t GetInputs() const { return m_inputs; }

    std::size_t GetOutputs() const { return m_outputs; }

    void SetVolume( float volume ) { m_volume = volume; }

    float GetVolume() const { return m_volume; }

    void SetLevels( std::span<const float> levels );
    void SetFilter( float frequency, float oneOverQ );

    /// Adds a block to the destination's; the filter changes the input. One that fades out glides to silence, and the
    /// next one up from there.
    void Mix( Planes& input, Planes& output, std::size_t frames, bool fadesOut = false );

    /// The next block is the first of a sound, and has its gains from its first sample on.
    void Restart();

private:
    struct FilterState
    {
        float low = 0;
        float band = 0;
    };

    void Filter( Planes& input, std::size_t frames );

    const std::size_t m_inputs;
    const std::size_t m_outputs;
    std::atomic<float> m_volume = 1;
    std::atomic<float> m_frequency = 1;
    std::atomic<float> m_oneOverQ = 1;
    std::vector<std::atomic<float>> m_levels;

    // Of whoever mixes.
    std::vector<float> m_gains;
    std::vector<FilterState> m_filters;
    bool m_glides = false;
};

} // namespace XAudio2
