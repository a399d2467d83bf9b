#include <vorl/sound/detail/AudioFile.h>

#include <strings.h>

#include <vorl/data/PTree.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

AudioFileFormat GetFileFormat( UtfStringView name )
{
    const UtfString extension( name.size() > 4 ? name.substr( name.size() - 4 ) : "" );
    if ( strcasecmp( extension.c_str(), ".ogg" ) == 0 )
        return FILE_FORMAT_OGG;
    if ( strcasecmp( extension.c_str(), ".wav" ) == 0 )
        return FILE_FORMAT_WAV;
    Assert( Message( "Error: Unsupported audio file extension: ", extension ) );
    return FILE_FORMAT_UNKNOWN;
}

void AudioFileMetadata::Save( PTree& tree ) const
{
    tree.Put( "size", size );
    tree.Put( "fileformat", fileformat );
    tree.Put( "bitdepth", std::uint16_t( format.bitdepth ) );
    tree.Put( "channels", std::uint16_t( format.channels ) );
    tree.Put( "frequency", format.freq );
    tree.Put( "datatype", format.datatype );
}

void AudioFileMetadata::Load( const PTree& tree )
{
    size = tree.Get<std::int64_t>( "size", 0 );
    fileformat = tree.Get<std::uint16_t>( "fileformat", 0 );
    format.bitdepth = std::uint8_t( tree.Get<std::uint16_t>( "bitdepth", 0 ) );
    format.channels = std::uint8_t( tree.Get<std::uint16_t>( "channels", 0 ) );
    format.freq = tree.Get<std::uint32_t>( "frequency", 0 );
    format.datatype = tree.Get<std::uint16_t>( "datatype", 0 );
}

AudioFile::AudioFile( SharedPtr<SeekableStream> stream, SharedPtr<AudioFileMetadata> metadata )
    : m_header( stream ? std::move( metadata ) : nullptr )
    , m_source( std::move( stream ) )
{
    if ( !m_source )
        Assert( "stream" );
}

std::int64_t AudioFile::MeasureSource()
{
    m_source->Seek( 0, SeekOrigin::End );
    const std::int64_t size = m_source->Tell();
    m_source->Seek( 0, SeekOrigin::Start );
    return size;
}

} // namespace Vorl
