#pragma once

#include <span>

#include <platform/xaudio2/Host.h>

struct _snd_pcm;

namespace XAudio2
{

/// The machine's default sound device, through ALSA.
class Speakers
{
public:
    explicit Speakers( const Device& device );
    ~Speakers();

    Speakers( const Speakers& ) = delete;
    Speakers& operator=( const Speakers& ) = delete;

    bool IsOpen() const { return m_pcm != nullptr; }

    /// Waits until the device has taken the interleaved samples. False when it is gone.
    bool Play( std::span<const float> samples );

private:
    _snd_pcm* m_pcm = nullptr;
    std::size_t m_channels;
};

} // namespace XAudio2
