#include <platform/xaudio2/detail/BufferQueue.h>

#include <algorithm>
#include <cstdint>
#include <utility>

namespace XAudio2
{

namespace
{

float ToFloat( std::uint8_t sample )
{
    return float( sample - 128 ) / 128;
}

float ToFloat( std::int16_t sample )
{
    return float( sample ) / 32768;
}

/// A number of channels that is known to the compiler lets it convert many samples at once.
template<class Sample>
void Convert( const BYTE* frames, auto channels, Planes& planes, std::size_t at, std::size_t count )
{
    for ( std::size_t channel = 0; channel < channels; ++channel )
    {
        float* __restrict plane = planes[channel] + at;
        for ( std::size_t frame = 0; frame < count; ++frame )
        {
            Sample sample;
            std::memcpy( &sample, frames + ( frame * channels + channel ) * sizeof sample, sizeof sample );
            plane[frame] = ToFloat( sample );
        }
    }
}

template<std::size_t count>
constexpr std::integral_constant<std::size_t, count> cChannels;

} // namespace

BufferQueue::BufferQueue( const WAVEFORMATEX& format, IXAudio2VoiceCallback* callback )
    : m_format( format )
    , m_callback( callback )
{
}

bool BufferQueue::Push( XAUDIO2_BUFFER buffer )
{
    const UINT64 frames = buffer.AudioBytes / m_format.nBlockAlign;
    const UINT64 playEnd = buffer.PlayLength ? UINT64( buffer.PlayBegin ) + buffer.PlayLength : frames;
    const UINT64 loopEnd = buffer.LoopLength ? UINT64( buffer.LoopBegin ) + buffer.LoopLength : playEnd;
    if ( !buffer.pAudioData || buffer.PlayBegin >= playEnd || playEnd > frames )
        return false;
    if ( buffer.LoopCount && ( buffer.LoopCount > XAUDIO2_LOOP_INFINITE || buffer.LoopBegin >= loopEnd ||
                                 loopEnd <= buffer.PlayBegin || loopEnd > playEnd ) )
        return false;
    buffer.PlayLength = UINT32( playEnd - buffer.PlayBegin );
    buffer.LoopLength = UINT32( loopEnd - buffer.LoopBegin );

    const std::lock_guard lock( m_pushMutex );
    if ( m_pushed - m_ended == m_buffers.size() )
        return false;
    m_buffers[m_pushed % m_buffers.size()] = buffer;
    ++m_pushed;
    return true;
}

XAUDIO2_VOICE_STATE BufferQueue::GetState() const
{
    const std::lock_guard lock( m_pushMutex );
    const UINT64 ended = m_ended;
    const auto queued = UINT32( m_pushed - ended );
    return { queued ? m_buffers[ended % m_buffers.size()].pContext : nullptr, queued, m_framesRead };
}

std::size_t BufferQueue::Read( Planes& planes, std::size_t at, std::size_t count )
{
    std::size_t done = 0;
    while ( done < count && !IsEmpty() )
    {
        const XAUDIO2_BUFFER& buffer = m_buffers[m_ended % m_buffers.size()];
        if ( !std::exchange( m_hasBegun, true ) )
        {
            m_frame = buffer.PlayBegin;
            m_loopsLeft = buffer.LoopCount;
            m_silenceLeft = buffer.Flags & XAUDIO2_END_OF_STREAM ? cLookAhead : 0;
        }
        const std::size_t end =
            m_loopsLeft ? buffer.LoopBegin + buffer.LoopLength : buffer.PlayBegin + buffer.PlayLength;
        const std::size_t run = std::min( count - done, end - m_frame );
        Decode( buffer.pAudioData + m_frame * m_format.nBlockAlign, planes, at + done, run );
        done += run;
        m_frame += run;
        m_framesRead.store( m_framesRead + run, std::memory_order_relaxed );

        if ( m_frame < end )
            break;
        if ( m_loopsLeft != 0 )
        {
            m_frame = buffer.LoopBegin;
            m_loopsLeft -= m_loopsLeft != XAUDIO2_LOOP_INFINITE;
            continue;
        }
        for ( ; m_silenceLeft != 0 && done < count; --m_silenceLeft, ++done )
            for ( std::size_t channel = 0; channel < m_format.nChannels; ++channel )
                planes[channel][at + done] = 0;
        if ( m_silenceLeft == 0 )
            EndBuffer( buffer.Flags & XAUDIO2_END_OF_STREAM );
    }
    return done;
}

void BufferQueue::Drop()
{
    // What a callback submits meanwhile stays.
    for ( const UINT64 pushed = m_pushed; m_ended < pushed; )
        EndBuffer( false );
    m_framesRead = 0;
}

void BufferQueue::RaiseError( HRESULT error ) const
{
    if ( m_callback )
        m_callback->OnVoiceError( GetState().pCurrentBufferContext, error );
}

void BufferQueue::Decode( const BYTE* frames, Planes& planes, std::size_t at, std::size_t count ) const
{
    const std::size_t channels = m_format.nChannels;
    if ( m_format.wBitsPerSample == 8 )
        Convert<std::uint8_t>( frames, channels, planes, at, count );
    else if ( channels == 1 )
        Convert<std::int16_t>( frames, cChannels<1>, planes, at, count );
    else if ( channels == 2 )
        Convert<std::int16_t>( frames, cChannels<2>, planes, at, count );
    else
        Convert<std::int16_t>( frames, channels, planes, at, count );
}

void BufferQueue::EndBuffer( bool endsStream )
{
    if ( m_callback )
    {
        m_callback->OnBufferEnd( m_buffers[m_ended % m_buffers.size()].pContext );
        if ( endsStream )
            m_callback->OnStreamEnd();
    }
    if ( endsStream )
        m_framesRead = 0;
    m_hasBegun = false;
    ++m_ended;
}

} // namespace XAudio2
