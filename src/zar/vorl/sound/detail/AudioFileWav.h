#pragma once

#include <vorl/sound/detail/AudioFile.h>

namespace Vorl
{

/// Where the sound lies in a WAV file.
class WavFileMetadata final : public AudioFileMetadata
{
public:
    void Save( PTree& tree ) const override;
    void Load( const PTree& tree ) override;

    /// Takes the size from the two offsets unless it is known, and reports a sound without length.
    void Finalize();

    std::int64_t m_audioOffset = 0;
    std::int64_t m_audioEnd = 0; ///< behind the last whole frame
    std::uint16_t m_blockAlign = 0;
};

/// A RIFF file of 8-bit or 16-bit samples. Sizes that reach beyond the file are cut to it.
class AudioFileWav final : public AudioFile
{
public:
    /// With the metadata of an earlier opening nothing is parsed.
    explicit AudioFileWav( SharedPtr<SeekableStream> stream, SharedPtr<AudioFileMetadata> metadata = {} );

    const WavFileMetadata* GetWavFileMetadata() const
    {
        return static_cast<WavFileMetadata*>( m_header.get() );
    }

    std::int64_t Read( void* buffer, std::int64_t count ) override;

    /// Ends the program.
    std::int64_t Write( const void* buffer, std::int64_t count ) override;

    /// Answers the new position, which lies in the sound.
    std::int64_t Seek( std::int64_t offset, SeekOrigin origin ) override;

    std::int64_t Tell() override { return m_position; }

private:
    SharedPtr<WavFileMetadata> ReadFormatData();

    std::int64_t m_position = 0;
};

} // namespace Vorl
