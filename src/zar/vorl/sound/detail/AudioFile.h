#pragma once

#include <atomic>

#include <vorl/base/StringHash.h>
#include <vorl/io/SeekableStream.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/sound/detail/AudioFormat.h>

namespace Vorl
{

class PTree;

enum AudioFileFormat : std::int32_t
{
    FILE_FORMAT_OGG,
    FILE_FORMAT_WAV,
    FILE_FORMAT_UNKNOWN
};

/// The format that a name's ending tells; one that tells none is reported.
AudioFileFormat GetFileFormat( UtfStringView name );

/// What is known of a sound file. All who open it share the record. Once the file has changed, the loader marks this
/// one and makes another.
class AudioFileMetadata
{
public:
    virtual ~AudioFileMetadata() = default;

    virtual void Save( PTree& tree ) const;

    /// What the tree lacks is 0.
    virtual void Load( const PTree& tree );

    std::int32_t fileformat = FILE_FORMAT_WAV;
    AudioFormat format;
    std::int64_t size = 0;     ///< of the decoded sound
    std::int64_t fileSize = 0; ///< of the encoded file
    bool isCutShort = false;   ///< the file ends before the sound that it announces
    std::atomic<bool> hasChanged = false;
};

/// A sound file as a stream of decoded bytes, counted from the first of the sound. One that could not be parsed has
/// no metadata and delivers nothing.
class AudioFile : public SeekableStream
{
public:
    const SharedPtr<AudioFileMetadata>& GetMetadata() const { return m_header; }

    /// Takes the record that another opening of the same file has made.
    void ShareMetadata( SharedPtr<AudioFileMetadata> metadata ) { m_header = std::move( metadata ); }

    AudioFormat GetFormat() const { return m_header ? m_header->format : AudioFormat(); }

    std::int64_t GetSize() final { return m_header ? m_header->size : 0; }

    float GetPlayTime() { return GetFormat().GetSeconds( GetSize() ); }

    /// The frames of the sound.
    std::int64_t GetSampleCount() { return m_header ? GetSize() / GetFormat().GetAlignment() : 0; }

    bool IsEnd() { return GetSize() == Tell(); }

protected:
    AudioFile( SharedPtr<SeekableStream> stream, SharedPtr<AudioFileMetadata> metadata );

    /// Leaves the source at its start.
    std::int64_t MeasureSource();

    SharedPtr<AudioFileMetadata> m_header;
    SharedPtr<SeekableStream> m_source;
};

} // namespace Vorl
