#include <platform/video/TheoraReader.h>

#include <stdexcept>

#include <platform/video/PixelPacking.h>

namespace Theora
{

namespace
{

constexpr int cReadSize = 64 * 1024;
constexpr int cHeaderCount = 3;

void Require( bool condition, const char* fault )
{
    if ( !condition )
        throw std::runtime_error( fault );
}

} // namespace

TheoraReader::State::State()
{
    ogg_sync_init( &sync );
    ogg_stream_init( &stream, 0 );
    th_info_init( &info );
    th_comment_init( &comment );
}

TheoraReader::State::~State()
{
    th_decode_free( decoder );
    th_setup_free( setup );
    th_comment_clear( &comment );
    th_info_clear( &info );
    ogg_stream_clear( &stream );
    ogg_sync_clear( &sync );
}

TheoraReader::TheoraReader( std::unique_ptr<VideoDataSource> source )
    : m_source( std::move( source ) )
{
    FindStream();
    const th_info& info = m_state.info;
    for ( int header = 0; header < cHeaderCount; ++header )
    {
        ogg_packet packet;
        Require( ReadPacket( packet ) &&
                     th_decode_headerin( &m_state.info, &m_state.comment, &m_state.setup, &packet ) > 0,
            "its headers are broken" );
        Require( info.frame_width <= cLongestEdge && info.frame_height <= cLongestEdge,
            "its pictures are too large" );
    }
    Require( info.pic_width > 0 && info.pic_height > 0, "its pictures are empty" );
    m_state.decoder = th_decode_alloc( &info, m_state.setup );
    Require( m_state.decoder, "its headers are broken" );
    CountFrames();
    Rewind();
}

void TheoraReader::FindStream()
{
    ogg_page page;
    do
        Require( ReadPage( page ) && ogg_page_bos( &page ), "it is no Ogg Theora file" );
    while ( !std::string_view( reinterpret_cast<const char*>( page.body ), page.body_len )
                 .starts_with( "\x80theora" ) );
    ogg_stream_reset_serialno( &m_state.stream, ogg_page_serialno( &page ) );
    ogg_stream_pagein( &m_state.stream, &page );
}

// Ever more of the file's end is searched, as sound may go on after the pictures.
void TheoraReader::CountFrames()
{
    const std::uint64_t size = m_source->getSize();
    for ( std::uint64_t tail = cReadSize; m_frameCount == 0 && tail / 4 < size + cReadSize; tail *= 4 )
    {
        SeekTo( size - std::min( tail, size ) );
        for ( ogg_page page; ReadPage( page ); )
            if ( ogg_page_serialno( &page ) == m_state.stream.serialno && ogg_page_granulepos( &page ) > 0 )
                m_frameCount = th_granule_frame( m_state.decoder, ogg_page_granulepos( &page ) ) + 1;
    }
}

void TheoraReader::SeekTo( std::uint64_t position )
{
    m_source->seek( position );
    ogg_sync_reset( &m_state.sync );
}

void TheoraReader::Rewind()
{
    SeekTo( 0 );
    ogg_stream_reset( &m_state.stream );
    m_frameNumber = -1;
    ogg_packet packet;
    for ( int header = 0; header < cHeaderCount; ++header )
        Require( ReadPacket( packet ), "its headers are broken" );
}

bool TheoraReader::ReadPage( ogg_page& page )
{
    for ( int result; ( result = ogg_sync_pageout( &m_state.sync, &page ) ) != 1; )
        if ( result == 0 )
        {
            char* buffer = ogg_sync_buffer( &m_state.sync, cReadSize );
            const int count = buffer ? m_source->read( buffer, cReadSize ) : 0;
            if ( count <= 0 )
                return false;
            ogg_sync_wrote( &m_state.sync, count );
        }
    return true;
}

bool TheoraReader::ReadPacket( ogg_packet& packet )
{
    for ( int result; ( result = ogg_stream_packetout( &m_state.stream, &packet ) ) != 1; )
    {
        Require( result == 0, "a part of it is missing" );
        if ( ogg_stream_eos( &m_state.stream ) )
            return false;
        ogg_page page;
        Require( ReadPage( page ), "it is cut off" );
        ogg_stream_pagein( &m_state.stream, &page ); // refuses those of other streams
    }
    return true;
}

// Only the last packet of a page tells.
void TheoraReader::CountPicture( const ogg_packet& packet )
{
    ++m_frameNumber;
    if ( packet.granulepos < 0 )
        return;
    const std::int64_t frame = th_granule_frame( m_state.decoder, packet.granulepos );
    if ( !m_firstFrame )
        m_firstFrame = frame - m_frameNumber;
    m_frameNumber = std::max( m_frameNumber, frame - *m_firstFrame );
}

bool TheoraReader::ReadPicture( std::uint8_t* texels, int stride )
{
    ogg_packet packet;
    if ( !ReadPacket( packet ) )
        return false;
    th_ycbcr_buffer planes;
    Require( th_decode_packetin( m_state.decoder, &packet, nullptr ) >= 0 &&
                 th_decode_ycbcr_out( m_state.decoder, planes ) == 0,
        "a picture is broken" );
    CountPicture( packet );
    PackPicture( m_state.info, planes, texels, stride );
    return true;
}

} // namespace Theora
