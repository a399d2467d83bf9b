#pragma once

#include <vorl/base/Vector.h>
#include <vorl/sound/detail/AudioFormat.h>

namespace Vorl
{

class AudioFile;
class AudioFileWav;
class SeekableStream;

/// Samples in memory, with room that is taken once and filled from the front: a whole sound, or one of the two
/// pieces of a stream that take turns. Sizes and places count bytes where they do not say frames.
///
///     buffer.FillWithSilence();
///     buffer.SetSample( buffer.GetFrameCountForSeconds( 0.5f ), 1.0f );
class AudioBuffer
{
public:
    AudioBuffer(
        const AudioFormat& format, std::int64_t capacity, Allocator* allocator = GetDefaultAllocatorCore() );
    virtual ~AudioBuffer() = default;

    const AudioFormat& GetFormat() const { return m_format; }

    std::uint8_t* GetData() { return m_data.data(); }

    const std::uint8_t* GetData() const { return m_data.data(); }

    std::int64_t GetLoadedSize() const { return m_size; }

    std::int64_t GetCapacity() const { return std::int64_t( m_data.size() ); }

    std::int64_t GetRoom() const { return GetCapacity() - m_size; }

    std::int64_t GetFrameCount() const { return m_size ? m_size / m_format.GetAlignment() : 0; }

    /// A time that is negative or has no end is reported and counts as none.
    std::int64_t GetFrameCountForSeconds( float seconds ) const;

    /// Reads into the room that is left, and answers how much came.
    std::int64_t Fill( SeekableStream& stream );

    void Clear() { m_size = 0; }

    /// Keeps so many frames at most.
    void Cut( std::int64_t frames );

    /// Takes up to so much of the room for bytes that are written later, and answers how much that was.
    std::int64_t Extend( std::int64_t count );

    void AppendSilence( std::int64_t count );

    void FillWithSilence() { AppendSilence( GetRoom() ); }

    /// Adds up to `count` bytes from a file's position on to what stands at a place, and clamps the sums. The file
    /// has the buffer's format. Answers how many were added.
    std::int64_t Add( std::int64_t at, AudioFile& file, std::int64_t count );

    // For 16-bit mono sound. Another format, or a frame that is not there, is reported and changes nothing.
    float GetSample( std::int64_t frame ) const;
    void SetSample( std::int64_t frame, float value );

    /// Adds a file from its position on, until it or the buffer ends. Answers the frames.
    std::int64_t MixWav( std::int64_t startFrame, AudioFileWav& file );

private:
    bool HasSample( std::int64_t frame ) const;

    AudioFormat m_format;
    Vector<std::uint8_t> m_data;
    std::int64_t m_size = 0;
};

} // namespace Vorl
