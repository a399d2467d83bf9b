#include <platform/xaudio2/detail/SourceVoice.h>

namespace XAudio2
{

namespace
{

bool IsRate( UINT32 rate )
{
    return rate >= XAUDIO2_MIN_SAMPLE_RATE && rate <= XAUDIO2_MAX_SAMPLE_RATE;
}

} // namespace

SourceVoice::SourceVoice( Engine& engine, const WAVEFORMATEX& format, float maxRatio,
    IXAudio2VoiceCallback* callback, Node* destination )
    : Voice( engine, format.nChannels, format.nSamplesPerSec, 0, destination )
    , m_maxRatio( maxRatio )
    , m_queue( format, callback )
    , m_resampler( format.nChannels )
{
}

bool SourceVoice::IsPlayable( const WAVEFORMATEX& format )
{
    return format.wFormatTag == WAVE_FORMAT_PCM && IsRate( format.nSamplesPerSec ) && format.nChannels >= 1 &&
           format.nChannels <= XAUDIO2_MAX_AUDIO_CHANNELS &&
           ( format.wBitsPerSample == 8 || format.wBitsPerSample == 16 ) &&
           format.nBlockAlign == format.nChannels * format.wBitsPerSample / 8;
}

HRESULT SourceVoice::SetStarted( const char* call, bool started )
{
    if ( const HRESULT failure = GetHost().GetFailure( call ) )
        return failure;
    m_isStarted = started;
    return S_OK;
}

HRESULT SourceVoice::SubmitSourceBuffer( const XAUDIO2_BUFFER* buffer )
{
    if ( const HRESULT failure = GetHost().GetFailure( "SubmitSourceBuffer" ) )
        return failure;
    return m_queue.Push( *buffer ) ? S_OK : m_engine.Refuse( "SubmitSourceBuffer" );
}

HRESULT SourceVoice::FlushSourceBuffers()
{
    const std::lock_guard lock( m_readMutex );
    if ( std::exchange( m_isSounding, false ) && !IsSilent() )
        KeepTail();
    m_queue.Drop();
    m_resampler.Reset();
    return S_OK;
}

HRESULT SourceVoice::SetFrequencyRatio( float ratio )
{
    if ( std::isnan( ratio ) )
        return m_engine.Refuse( "SetFrequencyRatio" );
    m_ratio = std::clamp( ratio, XAUDIO2_MIN_FREQ_RATIO, m_maxRatio );
    return S_OK;
}

HRESULT SourceVoice::SetSourceSampleRate( UINT32 rate )
{
    if ( !IsRate( rate ) || !m_queue.IsEmpty() )
        return m_engine.Refuse( "SetSourceSampleRate" );
    m_rate = rate;
    return S_OK;
}

void SourceVoice::KeepTail()
{
    Planes decoded;
    m_resampler.Run( m_queue, GetStep(), decoded, m_tail, m_blockFrames );
    m_tailFrames = m_blockFrames;
}

void SourceVoice::Mix( UINT32 deviceRate, std::size_t frames, Planes& decoded, Planes& resampled )
{
    const std::lock_guard lock( m_readMutex );
    m_deviceRate = deviceRate;
    m_blockFrames = frames;
    if ( const std::size_t tail = std::min( std::exchange( m_tailFrames, 0 ), frames ); tail && destination )
        send.Mix( m_tail, destination->input, tail, true );

    // One that is stopped has another block, in which it fades out.
    const bool isStarted = m_isStarted;
    const bool wasSounding = std::exchange( m_isSounding, false );
    if ( IsSilent() || !( isStarted || wasSounding ) )
        return;
    if ( m_resampler.IsDry() )
        send.Restart();
    m_resampler.Run( m_queue, GetStep(), decoded, resampled, frames );
    if ( destination )
        send.Mix( resampled, destination->input, frames, !isStarted );
    m_isSounding = isStarted;
}

} // namespace XAudio2
