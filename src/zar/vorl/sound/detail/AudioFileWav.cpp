#include <vorl/sound/detail/AudioFileWav.h>

#include <algorithm>

#include <vorl/data/PTree.h>
#include <vorl/io/ReadFwdCachedStream.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/sound/detail/SoundLog.h>

namespace Vorl
{

namespace
{

constexpr std::size_t cHeaderCacheSize = 1024;
constexpr std::uint16_t cTagPcm = 1;
constexpr std::uint16_t cTagExtensible = 0xFFFE;
constexpr std::int64_t cExtendedTag = 24; ///< where an extensible format has it

struct ChunkId
{
    char text[4];

    bool operator==( UtfStringView other ) const { return UtfStringView( text, sizeof text ) == other; }
};

struct ChunkHeader
{
    ChunkId id;
    std::uint32_t size;
};

struct FileHeader
{
    ChunkHeader riff;
    ChunkId form;
};

struct FormatChunk
{
    std::uint16_t tag;
    std::uint16_t channels;
    std::uint32_t sampleRate;
    std::uint32_t byteRate;
    std::uint16_t blockAlign;
    std::uint16_t bitsPerSample;
};

template<class Record>
bool ReadAt( SeekableStream& stream, std::int64_t position, Record& record )
{
    stream.Seek( position, SeekOrigin::Start );
    return stream.Read( &record, sizeof record ) == sizeof record;
}

bool HasWaveHeader( SeekableStream& stream )
{
    FileHeader header;
    if ( !ReadAt( stream, 0, header ) )
        SoundLog( "Error: Unable to read file header" );
    else if ( header.riff.id != "RIFF" )
        SoundLog( "Error: Not a valid RIFF file!" );
    else if ( header.form != "WAVE" )
        SoundLog( "Error: Not a valid WAVE file!" );
    else
        return true;
    return false;
}

/// A pad byte is due after a chunk of odd size, but some writers leave it out: this tells.
bool IsChunkAt( SeekableStream& stream, std::int64_t position, std::int64_t fileSize )
{
    ChunkHeader chunk;
    return ReadAt( stream, position, chunk ) && chunk.id.text[0] != ' ' &&
           std::ranges::all_of( chunk.id.text, []( char c ) { return c >= ' ' && c <= '~'; } ) &&
           ( chunk.id == "data" || position + chunk.size < fileSize );
}

/// With the tag that an extensible format has inside.
bool ReadFormat( SeekableStream& stream, std::int64_t position, std::uint32_t size, FormatChunk& format )
{
    if ( !ReadAt( stream, position, format ) )
        return false;
    if ( format.tag != cTagExtensible )
        return true;
    format.tag = cTagPcm;
    return size < cExtendedTag + sizeof format.tag || ReadAt( stream, position + cExtendedTag, format.tag );
}

const char* GetFormatName( std::uint16_t tag )
{
    switch ( tag )
    {
    case 2:
    case 0x11:
        return "ADPCM";
    case 3:
        return "floats";
    case 6:
        return "A-law";
    case 7:
        return "mu-law";
    default:
        return "a packed format";
    }
}

bool TakeFormat( const FormatChunk& chunk, WavFileMetadata& record )
{
    if ( chunk.tag != cTagPcm )
        SoundLog( "ERROR: Unsupported wav file, it holds ", GetFormatName( chunk.tag ),
            " (requested: whole numbers of 8|16 bits)" );
    else if ( chunk.bitsPerSample != 8 && chunk.bitsPerSample != 16 )
        SoundLog( "ERROR: Unsupported wav file, incorrect BitsPerSample value (requested: 8|16 bits)" );
    else if ( chunk.channels > 255 )
        Assert( "GetWavFileMetadata()->m_wavHeader.m_channels <= 255" );
    else if ( chunk.channels && chunk.blockAlign && chunk.sampleRate )
    {
        record.format = { chunk.sampleRate, AudioFormat::cPcm, std::uint8_t( chunk.bitsPerSample ),
            std::uint8_t( chunk.channels ) };
        record.m_blockAlign = chunk.blockAlign;
        return true;
    }
    return false;
}

} // namespace

void WavFileMetadata::Save( PTree& tree ) const
{
    AudioFileMetadata::Save( tree );
    for ( const auto& [key, value] : { std::pair( "audioOffset", m_audioOffset ), { "audioEnd", m_audioEnd },
              { "blockAlign", m_blockAlign } } )
        if ( value != 0 )
            tree.Put( key, value );
}

void WavFileMetadata::Load( const PTree& tree )
{
    AudioFileMetadata::Load( tree );
    m_audioOffset = tree.Get<std::uint32_t>( "audioOffset", 0 );
    m_audioEnd = tree.Get<std::uint32_t>( "audioEnd", 0 );
    m_blockAlign = tree.Get<std::uint16_t>( "blockAlign", 0 );
    Finalize();
}

void WavFileMetadata::Finalize()
{
    if ( size == 0 )
        size = std::max<std::int64_t>( m_audioEnd - m_audioOffset, 0 );
    VORL_ASSERT( size != 0 );
}

AudioFileWav::AudioFileWav( SharedPtr<SeekableStream> stream, SharedPtr<AudioFileMetadata> metadata )
    : AudioFile( std::move( stream ), std::move( metadata ) )
{
    if ( !m_header && m_source )
        m_header = ReadFormatData();
    if ( !m_header )
        SoundLog( "Error: corrupted/missing .wav file?" );
}

SharedPtr<WavFileMetadata> AudioFileWav::ReadFormatData()
{
    const ProfilerScope zone( "ReadFormatData" );
    ReadFwdCachedStream reader( m_source.get(), cHeaderCacheSize );
    if ( !HasWaveHeader( reader ) )
        return nullptr;

    const auto record = MakeShared<WavFileMetadata>();
    record->fileSize = MeasureSource();
    std::int64_t dataSize = -1;
    for ( std::int64_t position = sizeof( FileHeader ); record->m_blockAlign == 0 || dataSize < 0; )
    {
        ChunkHeader chunk;
        if ( !ReadAt( reader, position, chunk ) )
            return nullptr;
        position += sizeof chunk;
        if ( FormatChunk format; chunk.id == "fmt " && chunk.size >= sizeof format )
        {
            if ( !ReadFormat( reader, position, chunk.size, format ) || !TakeFormat( format, *record ) )
                return nullptr;
        }
        else if ( chunk.id == "data" )
        {
            record->m_audioOffset = position;
            dataSize = std::clamp<std::int64_t>( record->fileSize - position, 0, chunk.size );
            record->isCutShort = dataSize < chunk.size;
        }
        position += chunk.size;
        if ( chunk.size % 2 && !IsChunkAt( reader, position, record->fileSize ) )
            ++position;
    }
    record->m_audioEnd = record->m_audioOffset + dataSize - dataSize % record->format.GetAlignment();
    record->Finalize();
    return record;
}

std::int64_t AudioFileWav::Read( void* buffer, std::int64_t count )
{
    if ( count < 1 )
        VORL_ASSERT( false );
    const std::int64_t bytesCount = std::min( count, GetSize() - m_position );
    if ( bytesCount < 1 )
        return 0;
    m_source->Seek( GetWavFileMetadata()->m_audioOffset + m_position, SeekOrigin::Start );
    const std::int64_t retVal = std::max<std::int64_t>( m_source->Read( buffer, bytesCount ), 0 );
    m_position += retVal;
    return retVal;
}

std::int64_t AudioFileWav::Write( const void*, std::int64_t )
{
    VORL_ABORT( "!\"Not supported\"" );
}

std::int64_t AudioFileWav::Seek( std::int64_t offset, SeekOrigin origin )
{
    if ( origin != SeekOrigin::Start )
        offset += origin == SeekOrigin::Current ? m_position : GetSize();
    return m_position = std::clamp<std::int64_t>( offset, 0, GetSize() );
}

} // namespace Vorl
