// needs: pkg_theoraenc
#include <benchmark/benchmark.h>

#include "../tests/platform/video/TestVideo.h"
#include <platform/video/TheoraReader.h>

namespace
{

constexpr TestVideo cVideo{
    .width = 1920, .height = 1080, .frames = 30, .top = 4, .quality = 40, .pattern = 31 };

const std::string& GetFile()
{
    static const std::string s_file = cVideo.Encode();
    return s_file;
}

void DecodeAndPack( benchmark::State& state )
{
    const std::string& file = GetFile();
    // As many as a clip decodes ahead, so that none of them is in the cache.
    std::vector<std::vector<std::uint8_t>> frames(
        8, std::vector<std::uint8_t>( cVideo.width * cVideo.height * 4 ) );
    for ( auto _ : state )
    {
        Theora::TheoraReader reader( std::make_unique<TestVideoSource>( file ) );
        for ( std::size_t frame = 0;
              reader.ReadPicture( frames[frame % frames.size()].data(), cVideo.width ); )
            ++frame;
    }
}

void DecodeWithTheLibraryAlone( benchmark::State& state )
{
    const std::string& file = GetFile();
    for ( auto _ : state )
    {
        ogg_sync_state sync;
        ogg_stream_state stream;
        th_info info;
        th_comment comment;
        th_setup_info* setup = nullptr;
        th_dec_ctx* decoder = nullptr;
        ogg_sync_init( &sync );
        ogg_stream_init( &stream, 1 );
        th_info_init( &info );
        th_comment_init( &comment );
        file.copy( ogg_sync_buffer( &sync, file.size() ), file.size() );
        ogg_sync_wrote( &sync, file.size() );
        for ( ogg_page page; ogg_sync_pageout( &sync, &page ) == 1; )
        {
            ogg_stream_pagein( &stream, &page );
            for ( ogg_packet packet; ogg_stream_packetout( &stream, &packet ) == 1; )
            {
                if ( !decoder && th_decode_headerin( &info, &comment, &setup, &packet ) > 0 )
                    continue;
                if ( !decoder )
                    decoder = th_decode_alloc( &info, setup );
                th_ycbcr_buffer planes;
                th_decode_packetin( decoder, &packet, nullptr );
                th_decode_ycbcr_out( decoder, planes );
            }
        }
        th_decode_free( decoder );
        th_setup_free( setup );
        th_comment_clear( &comment );
        ogg_stream_clear( &stream );
        ogg_sync_clear( &sync );
    }
}

} // namespace

BENCHMARK( DecodeAndPack )->Unit( benchmark::kMillisecond );
BENCHMARK( DecodeWithTheLibraryAlone )->Unit( benchmark::kMillisecond );
