#include <vorl/sound/AudioSource.h>

#include <vorl/sound/AudioAbstract.h>
#include <vorl/sound/AudioBufferCallback.h>
#include <vorl/sound/detail/AudioLoader.h>
#include <vorl/sound/detail/AudioLoaderStream.h>
#include <vorl/sound/detail/SoundLog.h>

namespace Vorl
{

/// Two of these are made ahead, so that a new parameter of a generated sound is heard after a third of a second.
static constexpr std::uint32_t cMostGeneratedFrames = 8192;

std::int64_t AudioSource::GetStreamBufferSize() const
{
    const std::uint32_t frames = m_bufferCallback
                                     ? std::min( m_definition->framesPerBuffer, cMostGeneratedFrames )
                                     : m_definition->framesPerBuffer;
    if ( m_format.datatype == AudioFormat::cPcm )
        return frames * m_format.GetAlignment();
    VORL_ASSERT( !"Not supported" );
    return 0;
}

void AudioSource::PrepareBuffers()
{
    const std::int64_t bufferSize = GetStreamBufferSize();
    VORL_ASSERT( bufferSize != 0 );
    for ( std::size_t index = 0; index < BUFFERS_COUNT; ++index )
    {
        m_buffer[index] = m_audio.CreateBuffer( m_format, bufferSize );
        m_freeBuffers.Push( index );
    }
}

void AudioSource::ResetBuffers()
{
    if ( !m_stream && !m_bufferCallback )
        SoundLog( "Error: m_stream is NULL: ", m_name );
    ++m_play;
    for ( SharedPtr<AudioBuffer>& buffer : m_buffer )
        buffer = nullptr;
    for ( BufferIndexFifo* queue : { &m_freeBuffers, &m_pendingBuffers, &m_readyBuffers, &m_queuedBuffers } )
        queue->Clear();
}

void AudioSource::SeekToStartTime()
{
    if ( !m_stream )
        return;
    if ( !( m_startTime > 0 && m_startTime < GetLength() ) )
        m_startTime = 0;
    m_stream->Seek(
        m_format.RoundUpToFrames( std::int64_t( double( m_startTime ) * m_format.GetBytesPerSecond() ) ) );
}

void AudioSource::UpdateStreaming()
{
    while ( !m_endOfStream && !m_freeBuffers.IsEmpty() )
        RequestData();
    Submit();
}

void AudioSource::RequestData()
{
    const std::size_t index = m_freeBuffers.Pop();
    const SharedPtr<AudioBuffer> buffer = m_buffer[index];
    buffer->Clear();
    if ( m_bufferCallback )
        m_endOfStream = !m_bufferCallback->FillBuffer( *buffer, *this );
    else if ( m_stream )
        ReadStream( buffer );

    if ( buffer->GetFrameCount() == 0 )
    {
        m_endOfStream = true;
        m_freeBuffers.Push( index );
    }
    else
        ( m_bufferCallback ? m_readyBuffers : m_pendingBuffers ).Push( index );
}

void AudioSource::ReadStream( const SharedPtr<AudioBuffer>& buffer )
{
    const bool isLastPass =
        m_state == AUDIO_STATE_STOPPING && m_definition->stopMode == SoundDef::cStopAfterPass;
    const bool loops = m_loop && !isLastPass;

    AudioLoaderJob job = m_stream->BeginJob( buffer );
    while ( buffer->GetRoom() > 0 )
    {
        if ( loops && m_stream->IsEnd() )
            m_stream->Seek( 0 );
        if ( m_stream->IsEnd() )
            break;
        m_stream->Plan( job );
    }
    m_endOfStream = m_stream->IsEnd() && !loops;
    if ( buffer->GetFrameCount() == 0 )
        return;
    job.source = weak_from_this();
    job.play = m_play;
    m_audio.GetLoader().PushJob( std::move( job ) );
}

void AudioSource::Submit()
{
    while ( !m_readyBuffers.IsEmpty() )
    {
        const std::size_t index = m_readyBuffers.Pop();
        const bool last = m_endOfStream && m_readyBuffers.IsEmpty() && m_pendingBuffers.IsEmpty();
        if ( SubmitBuffer( *m_buffer[index], last, false, 0 ) >= 0 )
            m_queuedBuffers.Push( index );
        else
            m_endOfStream = true;
    }
}

bool AudioSource::IsDrained() const
{
    return m_endOfStream && m_pendingBuffers.IsEmpty() && m_readyBuffers.IsEmpty() &&
           m_queuedBuffers.IsEmpty();
}

void AudioSource::NotifyDataRequestDone( std::uint32_t play )
{
    if ( play != m_play )
        return;
    if ( m_pendingBuffers.IsEmpty() )
        Assert( "NotifyDataRequestDone()" );
    else
        m_readyBuffers.Push( m_pendingBuffers.Pop() );
}

void AudioSource::NotifyReadError( std::uint32_t play )
{
    if ( play != m_play )
        return;
    // What has been read is still played; what was to follow the gap is not.
    m_endOfStream = true;
    m_pendingBuffers.Clear();
    ++m_play;
}

void AudioSource::NotifyBufferPlayed()
{
    if ( m_queuedBuffers.IsEmpty() )
        Assert( "NotifyBufferPlayed()" );
    else
        m_freeBuffers.Push( m_queuedBuffers.Pop() );
}

} // namespace Vorl
