#pragma once

#include <cmath>
#include <cstdint>
#include <numbers>
#include <string>
#include <vector>

#include <vorbis/vorbisenc.h>

#include <support/Bytes.h>

/// Sound files as texts of bytes: `MakeWav( Tone( 440, 4800 ) )`.
namespace SoundFiles
{

using Samples = std::vector<std::int16_t>;

inline constexpr int cRate = 48000;

/// At half of full scale.
inline Samples Tone( double hertz, std::size_t frames, int rate = cRate )
{
    Samples samples( frames );
    for ( std::size_t i = 0; i < frames; ++i )
        samples[i] = std::int16_t( 16384 * std::sin( 2 * std::numbers::pi * hertz * double( i ) / rate ) );
    return samples;
}

using ::Bytes;

inline std::string Bytes( const Samples& samples )
{
    return { reinterpret_cast<const char*>( samples.data() ), samples.size() * 2 };
}

inline std::string Chunk( const char* id, const std::string& body )
{
    return id + Bytes( std::uint32_t( body.size() ) ) + body;
}

inline std::string Format(
    std::uint16_t channels = 1, std::uint32_t rate = cRate, std::uint16_t bits = 16, std::uint16_t tag = 1 )
{
    const auto alignment = std::uint16_t( channels * bits / 8 );
    return Bytes( tag, channels, rate, rate * alignment, alignment, bits );
}

inline std::string Riff( const std::string& chunks )
{
    return Chunk( "RIFF", "WAVE" + chunks );
}

inline std::string MakeWav( const Samples& samples, std::uint16_t channels = 1, std::uint32_t rate = cRate )
{
    return Riff( Chunk( "fmt ", Format( channels, rate ) ) + Chunk( "data", Bytes( samples ) ) );
}

/// Every channel gets the same samples.
inline std::string MakeOgg( const Samples& samples, int channels = 1, int rate = cRate )
{
    vorbis_info info;
    vorbis_comment comment;
    vorbis_dsp_state encoder;
    vorbis_block block;
    ogg_stream_state stream;
    vorbis_info_init( &info );
    vorbis_encode_init_vbr( &info, channels, rate, 0.4f );
    vorbis_comment_init( &comment );
    vorbis_analysis_init( &encoder, &info );
    vorbis_block_init( &encoder, &block );
    ogg_stream_init( &stream, 1 );

    std::string file;
    const auto writePages = [&]( auto next )
    {
        for ( ogg_page page; next( &stream, &page ); )
            file.append( page.header, page.header + page.header_len )
                .append( page.body, page.body + page.body_len );
    };
    ogg_packet headers[3];
    vorbis_analysis_headerout( &encoder, &comment, &headers[0], &headers[1], &headers[2] );
    for ( ogg_packet& header : headers )
        ogg_stream_packetin( &stream, &header );
    writePages( &ogg_stream_flush );

    // The last round, without frames, ends the stream.
    for ( std::size_t at = 0, count = 1; count != 0; at += count )
    {
        count = std::min<std::size_t>( 1024, samples.size() - at );
        float** planes = vorbis_analysis_buffer( &encoder, int( count ) );
        for ( int channel = 0; channel < channels; ++channel )
            for ( std::size_t i = 0; i < count; ++i )
                planes[channel][i] = samples[at + i] / 32768.0f;
        vorbis_analysis_wrote( &encoder, int( count ) );
        while ( vorbis_analysis_blockout( &encoder, &block ) == 1 )
        {
            vorbis_analysis( &block, nullptr );
            vorbis_bitrate_addblock( &block );
            for ( ogg_packet packet; vorbis_bitrate_flushpacket( &encoder, &packet ); )
                ogg_stream_packetin( &stream, &packet );
            writePages( &ogg_stream_pageout );
        }
    }
    ogg_stream_clear( &stream );
    vorbis_block_clear( &block );
    vorbis_dsp_clear( &encoder );
    vorbis_comment_clear( &comment );
    vorbis_info_clear( &info );
    return file;
}

} // namespace SoundFiles
