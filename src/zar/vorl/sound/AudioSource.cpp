#include <vorl/sound/AudioSource.h>

#include <cmath>

#include <vorl/math/Random.h>
#include <vorl/sound/detail/AudioLoaderStream.h>
#include <vorl/sound/detail/AudioVoice.h>

namespace Vorl
{

AudioSource::AudioSource( SharedPtr<const SoundDef> definition, const AudioFormat& format,
    AudioAbstract& audio, SharedPtr<AudioBufferCallbackAbstract> callback )
    : m_definition( std::move( definition ) )
    , m_format( format )
    , m_audio( audio )
    , m_basePitch( m_definition->pitch * std::exp2( m_definition->pitchVariation * RandomFloat( -1, 1 ) ) )
    , m_streaming( callback != nullptr )
    , m_bufferCallback( std::move( callback ) )
{
}

AudioSource::~AudioSource() = default;

void AudioSource::SetBuffer( SharedPtr<AudioBuffer> buffer )
{
    VORL_ASSERT( m_streaming == false );
    if ( !m_streaming )
        m_buffer[0] = std::move( buffer );
}

void AudioSource::SetStream( UniquePtr<AudioLoaderStream> stream )
{
    m_stream = std::move( stream );
    m_streaming = m_streaming || m_stream;
    m_endOfStream = false;
}

void AudioSource::SetVolume( float volume )
{
    m_volume = volume;
    if ( m_channel )
        ApplyVolume();
}

void AudioSource::SetChannel( SharedPtr<AudioVoice> voice )
{
    m_channel = std::move( voice );
    if ( m_channel )
        m_channel->SetFrequencyRatio( m_basePitch );
}

bool AudioSource::IsOnSubmix( std::uint8_t submix ) const
{
    return m_channel && m_channel->GetSubmix() == submix;
}

float AudioSource::GetLength() const
{
    if ( m_streaming )
        return m_stream ? m_format.GetSeconds( m_stream->GetSize() ) : 0;
    return m_buffer[0] ? m_format.GetSeconds( m_buffer[0]->GetLoadedSize() ) : 0;
}

void AudioSource::DoAction( Action action )
{
    if ( action == AUDIO_ACTION_STOP )
        Stop();
    else if ( action == AUDIO_ACTION_PLAY && IsStopped() )
        Play();
    else if ( !m_channel )
        return;
    else if ( action == AUDIO_ACTION_PLAY && m_state == AUDIO_STATE_PAUSED )
    {
        if ( ResumeVoice() < 0 )
            VORL_ASSERT( false );
        else
            m_state = AUDIO_STATE_PLAYING;
    }
    else if ( action == AUDIO_ACTION_PAUSE &&
              ( m_state == AUDIO_STATE_STARTING || m_state == AUDIO_STATE_PLAYING ) )
    {
        PauseVoice();
        m_state = AUDIO_STATE_PAUSED;
    }
}

void AudioSource::Play()
{
    VORL_ASSERT( IsChannelAssigned() == true );
    if ( !m_channel )
        return;
    ApplyVolume();
    m_channel->TakeReports(); // of an earlier play
    m_streamEnded = m_endOfStream = false;
    m_position = 0;
    if ( m_streaming )
    {
        PrepareBuffers();
        SeekToStartTime();
        m_state = AUDIO_STATE_STARTING;
        UpdateStreaming();
    }
    else if ( StartVoice() >= 0 )
        m_state = AUDIO_STATE_PLAYING;
}

void AudioSource::Stop()
{
    if ( m_state == AUDIO_STATE_STOPPED || m_state == AUDIO_STATE_STOPPING )
        return;
    VORL_ASSERT( IsChannelAssigned() );

    // Only a loop that is running, and has passes, can come to the end of one.
    const std::uint32_t mode = m_definition->stopMode;
    const bool goesOn = m_state == AUDIO_STATE_PLAYING && m_channel && m_stream && m_loop &&
                        mode != SoundDef::cStopAtOnce &&
                        !( mode == SoundDef::cStopAfterPass && m_stream->IsEndless() );
    if ( goesOn )
        m_state = AUDIO_STATE_STOPPING;
    else
        Halt();
}

void AudioSource::Halt()
{
    if ( IsStopped() )
        return;
    // A voice that has been flushed is idle, so there is nothing to wait for.
    if ( m_channel )
        StopVoice();
    m_state = AUDIO_STATE_STOPPED;
    OnStopped();
}

void AudioSource::Update( float )
{
    if ( m_state == AUDIO_STATE_STOPPED || m_state == AUDIO_STATE_PAUSED )
        return;
    if ( !m_channel || HasFileChanged() )
        return Halt();
    CollectVoiceReports();
    if ( m_streaming )
        UpdateStreaming();
    if ( m_streaming ? IsDrained() : m_streamEnded )
        return Halt();

    if ( m_state != AUDIO_STATE_STARTING )
        UpdatePosition();
    else if ( !m_queuedBuffers.IsEmpty() )
    {
        if ( StartVoice() < 0 )
            return Halt();
        m_state = AUDIO_STATE_PLAYING;
    }
}

void AudioSource::CollectVoiceReports()
{
    const AudioVoice::Reports reports = m_channel->TakeReports();
    m_streamEnded |= reports.streamEnded;
    for ( std::uint32_t i = 0; m_streaming && i < reports.buffersEnded; ++i )
        NotifyBufferPlayed();
}

bool AudioSource::HasFileChanged() const
{
    return m_file && m_file->hasChanged && ( m_streaming || m_loop );
}

void AudioSource::OnStopped()
{
    if ( m_streaming )
        ResetBuffers();
    if ( const auto callback = m_stoppedCallback )
        callback( *this );
}

} // namespace Vorl
