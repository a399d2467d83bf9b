#include <platform/xaudio2/detail/Speakers.h>

#include <alsa/asoundlib.h>

namespace XAudio2
{

namespace
{

constexpr unsigned cLatencyMicroseconds = 50'000;
constexpr int cPatienceMilliseconds = 2000;

void IgnoreError( const char*, int, const char*, int, const char*, ... ) {}

} // namespace

Speakers::Speakers( const Device& device )
    : m_channels( device.channels )
{
    // A machine without a device is no fault, and gets no page of messages for it.
    snd_lib_error_set_handler( &IgnoreError );
    // Not blocking: a device that is busy or hangs must not hold up the program.
    if ( snd_pcm_open( &m_pcm, "default", SND_PCM_STREAM_PLAYBACK, SND_PCM_NONBLOCK ) < 0 )
        m_pcm = nullptr;
    else if ( snd_pcm_set_params( m_pcm, SND_PCM_FORMAT_FLOAT, SND_PCM_ACCESS_RW_INTERLEAVED, device.channels,
                  device.sampleRate, true, cLatencyMicroseconds ) < 0 )
    {
        snd_pcm_close( m_pcm );
        m_pcm = nullptr;
    }
}

Speakers::~Speakers()
{
    if ( m_pcm )
        snd_pcm_close( m_pcm );
    snd_config_update_free_global();
}

bool Speakers::Play( std::span<const float> samples )
{
    while ( !samples.empty() )
    {
        const snd_pcm_sframes_t taken = snd_pcm_writei( m_pcm, samples.data(), samples.size() / m_channels );
        if ( taken > 0 )
            samples = samples.subspan( std::size_t( taken ) * m_channels );
        else if ( taken == 0 || taken == -EAGAIN )
        {
            if ( snd_pcm_wait( m_pcm, cPatienceMilliseconds ) == 0 )
                return false;
        }
        else if ( snd_pcm_recover( m_pcm, int( taken ), true ) < 0 )
            return false;
    }
    return true;
}

} // namespace XAudio2
