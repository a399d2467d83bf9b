#include <vorl/sound/detail/AudioFileOgg.h>

#include <algorithm>
#include <cerrno>

#define OV_EXCLUDE_STATIC_CALLBACKS
#include <vorbis/vorbisfile.h>

#include <vorl/perf/ProfilerScope.h>
#include <vorl/sound/detail/SoundLog.h>
#include <vorl/sound/detail/VorbisHeaders.h>

namespace Vorl
{

namespace
{

constexpr std::size_t cCacheSize = 16384;
constexpr std::int64_t cMostBytesAtOnce = 4096;
constexpr int cAllLinks = -1;

/// No packet is shorter than a byte or longer than this: a file that claims more is lying.
constexpr std::int64_t cMostFramesPerByte = 4096;

constexpr std::pair<int, const char*> cOpenErrors[] = {
    { OV_EREAD, "Error: A read from media returned an error." },
    { OV_EFAULT, "Error: Internal logic fault; indicates a bug or heap/stack corruption." },
    { OV_ENOTVORBIS, "Error: Bitstream does not contain any Vorbis data." },
    { OV_EBADHEADER, "Error: Invalid Vorbis bitstream header." },
    { OV_EVERSION, "Error: Vorbis version mismatch." },
};

std::size_t VorbisRead( void* buffer, std::size_t size, std::size_t count, void* source )
{
    const ProfilerScope zone( "VorbisRead" );
    const std::int64_t read =
        static_cast<SeekableStream*>( source )->Read( buffer, std::int64_t( size * count ) );
    errno = 0; // by which the decoder tells the end from an error
    return std::size_t( read );
}

int VorbisSeek( void* source, ogg_int64_t offset, int whence )
{
    const ProfilerScope zone( "VorbisSeek" );
    if ( whence < SEEK_SET || whence > SEEK_END )
    {
        VORL_ASSERT( !"Unknown" );
        return -1;
    }
    static_cast<SeekableStream*>( source )->Seek( offset, SeekOrigin( whence ) );
    return 0;
}

long VorbisTell( void* source )
{
    return static_cast<SeekableStream*>( source )->Tell();
}

} // namespace

AudioFileOgg::AudioFileOgg( SharedPtr<SeekableStream> stream, SharedPtr<AudioFileMetadata> metadata )
    : AudioFile( std::move( stream ), std::move( metadata ) )
    , m_oggFile( MakeUnique<OggVorbis_File>() )
    , m_dataSource( m_source.get(), cCacheSize )
{
    if ( !m_source )
        return;
    const std::int64_t fileSize = MeasureSource();
    if ( fileSize == 0 ) // it may be being written, and the decoder would look for its last page for ever
    {
        m_header = nullptr;
        return;
    }
    // What is known already has been looked at.
    const bool isSafe = m_header || AreVorbisHeadersSafe( *m_source );
    if ( !isSafe )
        Assert( "Error: An Ogg file has a codebook without a dimension" );
    if ( !isSafe || !Open() )
        m_header = nullptr;
    else if ( !m_header )
        m_header = ReadFormatData( fileSize );
}

AudioFileOgg::~AudioFileOgg()
{
    ov_clear( m_oggFile.get() );
}

bool AudioFileOgg::Open()
{
    const ProfilerScope zone( "OggOpen" );
    const int openCallbackRet = ov_open_callbacks( static_cast<SeekableStream*>( &m_dataSource ),
        m_oggFile.get(), nullptr, 0, { &VorbisRead, &VorbisSeek, nullptr, &VorbisTell } );
    for ( const auto& [code, text] : cOpenErrors )
        if ( code == openCallbackRet )
            SoundLog{ text };
    VORL_ASSERT( openCallbackRet == 0 );
    return openCallbackRet == 0;
}

SharedPtr<AudioFileMetadata> AudioFileOgg::ReadFormatData( std::int64_t fileSize )
{
    const ProfilerScope zone( "OggReadHeader" );
    const vorbis_info* info = ov_info( m_oggFile.get(), cAllLinks );
    const std::int64_t total = ov_pcm_total( m_oggFile.get(), cAllLinks );
    VORL_ASSERT( total < 0xffffffff );
    VORL_ASSERT( total < 0x4fffffff );
    if ( !info || total < 0 || total > fileSize * cMostFramesPerByte )
        return nullptr;

    const auto record = MakeShared<AudioFileMetadata>();
    record->format = { std::uint32_t( info->rate ), AudioFormat::cPcm, 16, std::uint8_t( info->channels ) };
    record->size = total * record->format.GetAlignment();
    record->fileSize = fileSize;
    if ( total == 0 )
        Assert( "size != 0" );
    return record;
}

std::int64_t AudioFileOgg::Read( void* buffer, std::int64_t count )
{
    const ProfilerScope zone( "OggRead" );
    constexpr int cLittleEndian = 0, cSampleBytes = 2, cSigned = 1;
    std::int64_t delivered = 0;
    while ( m_header && !m_isUnusable && delivered < count )
    {
        const long read = ov_read( m_oggFile.get(), static_cast<char*>( buffer ) + delivered,
            int( std::min( count - delivered, cMostBytesAtOnce ) ), cLittleEndian, cSampleBytes, cSigned,
            nullptr );
        m_isUnusable = read == OV_EBADLINK;
        if ( read <= 0 )
            break;
        delivered += read;
    }
    return delivered;
}

std::int64_t AudioFileOgg::Write( const void*, std::int64_t )
{
    VORL_ASSERT( !"Not supported" );
    return 0;
}

std::int64_t AudioFileOgg::Seek( std::int64_t offset, SeekOrigin )
{
    const ProfilerScope zone( "OggSeek" );
    if ( !m_header || m_isUnusable )
        return -1;
    if ( offset == Tell() )
        return 0;
    if ( !ov_seekable( m_oggFile.get() ) )
        Assert( "ov_seekable(m_oggFile)" );
    else if ( const int error = ov_pcm_seek( m_oggFile.get(), offset / GetFormat().GetAlignment() ) )
    {
        m_isUnusable = error == OV_EBADLINK;
        Assert( Message( "Error: Unable to seek in an Ogg file: ", error ) );
    }
    else
        return 0;
    return -1;
}

std::int64_t AudioFileOgg::Tell()
{
    return m_header ? ov_pcm_tell( m_oggFile.get() ) * GetFormat().GetAlignment() : 0;
}

} // namespace Vorl
