#pragma once

#include <vorl/io/ReadFwdCachedStream.h>
#include <vorl/sound/detail/AudioFile.h>

struct OggVorbis_File;

namespace Vorl
{

/// An Ogg Vorbis file, decoded to 16-bit samples.
class AudioFileOgg final : public AudioFile
{
public:
    explicit AudioFileOgg( SharedPtr<SeekableStream> stream, SharedPtr<AudioFileMetadata> metadata = {} );
    ~AudioFileOgg() override;

    /// Damage in the file ends the read.
    std::int64_t Read( void* buffer, std::int64_t count ) override;

    /// Reported.
    std::int64_t Write( const void* buffer, std::int64_t count ) override;

    /// Always counts from the start. Answers 0, or reports that it failed and answers -1.
    std::int64_t Seek( std::int64_t offset, SeekOrigin origin ) override;

    std::int64_t Tell() override;

private:
    bool Open();
    SharedPtr<AudioFileMetadata> ReadFormatData( std::int64_t fileSize );

    UniquePtr<OggVorbis_File> m_oggFile;
    ReadFwdCachedStream m_dataSource;
    bool m_isUnusable = false; ///< the decoder has refused its codebooks, and would crash if asked again
};

} // namespace Vorl
