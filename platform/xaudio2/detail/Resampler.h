#pragma once

#include <array>
#include <cstdint>

#include <platform/xaudio2/detail/BufferQueue.h>

namespace XAudio2
{

/// Turns the frames of a queue into those of another rate, by cubic interpolation. It reads three frames ahead, so
/// that the first sample that it gives is the first of the sound.
class Resampler
{
public:
    explicit Resampler( std::size_t channels );

    /// Whether nothing of a sound is left in it.
    bool IsDry() const { return m_silentFrames >= cWindow; }

    /// `step` is how many of the queue's frames one new frame stands for. What the queue lacks is silence.
    void Run( BufferQueue& queue, double step, Planes& scratch, Planes& output, std::size_t frames );

    void Reset();

private:
    static constexpr std::size_t cWindow = 1 + BufferQueue::cLookAhead;

    /// For each channel the frame before the present one, that one, and two more.
    std::vector<std::array<float, cWindow>> m_windows;
    std::uint32_t m_fraction = 0;         ///< how far behind the present frame the next new one lies
    std::size_t m_silentFrames = cWindow; ///< how many at the window's end the queue lacked
};

} // namespace XAudio2
