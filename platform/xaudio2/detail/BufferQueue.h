#pragma once

#include <array>
#include <atomic>
#include <mutex>

#include <platform/xaudio2/XAudio2.h>
#include <platform/xaudio2/detail/Lanes.h>

namespace XAudio2
{

/// The buffers of a source voice, read as one run of frames. Any thread may add buffers and ask for the state
/// while one thread reads or drops them.
class BufferQueue
{
public:
    /// How far the reader is ahead of what is heard. So much silence follows the end of a stream, which is
    /// therefore reported only when its last frame has sounded.
    static constexpr std::size_t cLookAhead = 3;

    BufferQueue( const WAVEFORMATEX& format, IXAudio2VoiceCallback* callback );

    /// False when the queue is full, or the buffer's regions do not lie in it.
    bool Push( XAUDIO2_BUFFER buffer );

    XAUDIO2_VOICE_STATE GetState() const;

    bool IsEmpty() const { return m_ended == m_pushed; }

    /// Writes up to `count` frames from frame `at` of the planes on, and answers how many there were.
    std::size_t Read( Planes& planes, std::size_t at, std::size_t count );

    void Drop();
    void RaiseError( HRESULT error ) const;

private:
    void Decode( const BYTE* frames, Planes& planes, std::size_t at, std::size_t count ) const;
    void EndBuffer( bool endsStream );

    const WAVEFORMATEX m_format;
    IXAudio2VoiceCallback* const m_callback;

    mutable std::mutex m_pushMutex; ///< the reader never takes it
    std::array<XAUDIO2_BUFFER, XAUDIO2_MAX_QUEUED_BUFFERS> m_buffers;
    std::atomic<UINT64> m_pushed = 0;
    std::atomic<UINT64> m_ended = 0;
    std::atomic<UINT64> m_framesRead = 0;

    // The reader's place in the oldest buffer.
    bool m_hasBegun = false;
    std::size_t m_frame = 0;
    UINT32 m_loopsLeft = 0;
    std::size_t m_silenceLeft = 0;
};

} // namespace XAudio2
