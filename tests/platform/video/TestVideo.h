#pragma once

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include <theora/theoraenc.h>

#include <platform/video/VideoDataSource.h>

/// Makes Ogg Theora files of ten frames a second, with a stream of another kind in them. The luma tells the frame's
/// number, U the column and V the row.
struct TestVideo
{
    static int GetLuma( int frame ) { return 20 + frame * 10 % 200; }

    int GetU( int x ) const { return 40 + x * 160 / width; }

    int GetV( int y ) const { return 40 + y * 160 / height; }

    std::string Encode() const
    {
        th_info info;
        th_info_init( &info );
        info.frame_width = ( left + width + 15 ) / 16 * 16;
        info.frame_height = ( top + height + 15 ) / 16 * 16;
        info.pic_x = left;
        info.pic_y = top;
        info.pic_width = width;
        info.pic_height = height;
        info.fps_numerator = 10;
        info.fps_denominator = 1;
        info.pixel_fmt = format;
        info.quality = quality;
        th_enc_ctx* encoder = th_encode_alloc( &info );

        std::string file;
        ogg_stream_state streams[2];
        const auto write = [&]( int stream, ogg_packet packet )
        {
            ogg_stream_packetin( &streams[stream], &packet );
            for ( ogg_page page; ogg_stream_flush( &streams[stream], &page ); )
                file.append( page.header, page.header + page.header_len )
                    .append( page.body, page.body + page.body_len );
        };
        ogg_stream_init( &streams[0], 1 );
        ogg_stream_init( &streams[1], 2 );
        unsigned char sound[] = "\x01vorbis";
        write( 1, { sound, sizeof( sound ) } );

        th_comment comment;
        th_comment_init( &comment );
        ogg_packet packet;
        while ( th_encode_flushheader( encoder, &comment, &packet ) > 0 )
            write( 0, packet );
        for ( int frame = 0; frame < frames; ++frame )
        {
            std::vector<unsigned char> samples[3];
            th_ycbcr_buffer planes;
            for ( int plane = 0; plane < 3; ++plane )
                planes[plane] = Paint( info, frame, plane, samples[plane] );
            th_encode_ycbcr_in( encoder, planes );
            while ( th_encode_packetout( encoder, frame + 1 == frames, &packet ) > 0 )
            {
                packet.granulepos = Spread( packet.granulepos, info.keyframe_granule_shift );
                write( 0, packet );
            }
            write( 1, { sound, sizeof( sound ) } );
        }
        th_encode_free( encoder );
        for ( ogg_stream_state& stream : streams )
            ogg_stream_clear( &stream );
        return file;
    }

    /// The place of a packet, as the last key frame and what has followed it. Both are counted from 1.
    ogg_int64_t Spread( ogg_int64_t place, int shift ) const
    {
        const ogg_int64_t key = place >> shift;
        return ( ( key - 1 ) * spacing + 1 ) << shift | ( place - ( key << shift ) ) * spacing;
    }

    th_img_plane Paint( const th_info& info, int frame, int plane, std::vector<unsigned char>& samples ) const
    {
        const int across = plane > 0 && format != TH_PF_444 ? 2 : 1;
        const int down = plane > 0 && format == TH_PF_420 ? 2 : 1;
        const int columns = int( info.frame_width ) / across;
        const int rows = int( info.frame_height ) / down;
        for ( int y = 0; y < rows; ++y )
            for ( int x = 0; x < columns; ++x )
                samples.push_back(
                    plane == 0   ? GetLuma( frame ) + ( ( x + 3 * frame ) / 4 ^ y / 4 ) % ( pattern + 1 )
                    : plane == 1 ? GetU( std::clamp( x * across - left, 0, width ) )
                                 : GetV( std::clamp( y * down - top, 0, height ) ) );
        return { columns, rows, columns, samples.data() };
    }

    int width = 32;
    int height = 32;
    int frames = 12;
    th_pixel_fmt format = TH_PF_420;
    int left = 0;
    int top = 0;
    int quality = 63;
    int spacing = 1; ///< between frames, which films with a variable rate leave out
    int pattern = 0; ///< how much a moving pattern adds to the luma
};

/// A file in memory.
struct TestVideoSource final : Theora::VideoDataSource
{
    explicit TestVideoSource( const std::string& file )
        : bytes( file )
    {
    }

    int read( void* buffer, int count ) override
    {
        const std::size_t copied = bytes.copy( static_cast<char*>( buffer ), count, position );
        position += copied;
        return int( copied );
    }

    std::string getName() const override { return "test"; }

    void seek( std::uint64_t to ) override { position = to; }

    std::uint64_t getSize() override { return bytes.size(); }

    std::uint64_t getPosition() override { return position; }

    std::string_view bytes;
    std::size_t position = 0;
};
