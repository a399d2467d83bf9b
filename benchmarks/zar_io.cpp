#include <benchmark/benchmark.h>

#include <cstdio>
#include <filesystem>
#include <string>

#include <zstd.h>

#include <vorl/io/CompressedZStdStream.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/io/NativeFilePosix.h>

using namespace Vorl;

namespace
{

constexpr std::size_t cBlock = 64 * 1024;
constexpr std::size_t cFileSize = 64 * 1024 * 1024;

const std::string g_path = std::filesystem::temp_directory_path() / "vorl_benchmark_io";

/// Text that zstd packs to about a quarter.
const std::string& GetText()
{
    static const std::string s_text = []
    {
        std::string text;
        unsigned number = 1;
        while ( text.size() < cFileSize / 4 )
            text +=
                std::to_string( ( number = number * 1664525 + 1013904223 ) >> 20 ) + " leaves on the tree, ";
        return text;
    }();
    return s_text;
}

void CountBytes( benchmark::State& state, std::size_t bytes )
{
    state.SetBytesProcessed( std::int64_t( state.iterations() ) * std::int64_t( bytes ) );
}

/// Files in blocks of 64 KiB, with the C library and with the engine's stream.
void WriteC( benchmark::State& state )
{
    const std::string block( cBlock, 'x' );
    for ( auto _ : state )
    {
        std::FILE* file = std::fopen( g_path.c_str(), "w+b" );
        for ( std::size_t at = 0; at < cFileSize; at += cBlock )
            std::fwrite( block.data(), 1, cBlock, file );
        std::fclose( file );
    }
    CountBytes( state, cFileSize );
}

void WriteStream( benchmark::State& state )
{
    const std::string block( cBlock, 'x' );
    for ( auto _ : state )
    {
        NativeFilePosix file;
        file.Open( g_path, FileMode::Create );
        for ( std::size_t at = 0; at < cFileSize; at += cBlock )
            file.Write( block.data(), cBlock );
    }
    CountBytes( state, cFileSize );
}

void ReadC( benchmark::State& state )
{
    std::string block( cBlock, 0 );
    for ( auto _ : state )
    {
        std::FILE* file = std::fopen( g_path.c_str(), "rb" );
        while ( std::fread( block.data(), 1, cBlock, file ) > 0 )
            ;
        std::fclose( file );
    }
    CountBytes( state, cFileSize );
}

void ReadStream( benchmark::State& state )
{
    std::string block( cBlock, 0 );
    for ( auto _ : state )
    {
        NativeFilePosix file;
        file.Open( g_path, FileMode::Read );
        while ( file.Read( block.data(), cBlock ) > 0 )
            ;
    }
    CountBytes( state, cFileSize );
}

/// The same text through zstd's own streaming calls and through the engine's stream, in memory.
void CompressZStd( benchmark::State& state )
{
    const std::string& text = GetText();
    std::string out( ZSTD_CStreamOutSize(), 0 );
    MemoryStream packed;
    for ( auto _ : state )
    {
        packed.Clear();
        ZSTD_CStream* stream = ZSTD_createCStream();
        ZSTD_CCtx_setParameter( stream, ZSTD_c_compressionLevel, 3 );
        for ( std::size_t at = 0; at < text.size(); at += cBlock )
        {
            const bool last = at + cBlock >= text.size();
            ZSTD_inBuffer input{ text.data() + at, std::min( cBlock, text.size() - at ), 0 };
            for ( std::size_t left = 1; last ? left != 0 : input.pos < input.size; )
            {
                ZSTD_outBuffer output{ out.data(), out.size(), 0 };
                left = ZSTD_compressStream2( stream, &output, &input, last ? ZSTD_e_end : ZSTD_e_continue );
                packed.Write( out.data(), std::int64_t( output.pos ) );
            }
        }
        ZSTD_freeCStream( stream );
    }
    CountBytes( state, text.size() );
}

void CompressStream( benchmark::State& state )
{
    const std::string& text = GetText();
    MemoryStream packed;
    for ( auto _ : state )
    {
        packed.Clear();
        CompressedZStdStream stream( &packed, CompressedStreamMode::COMPRESS, 3 );
        for ( std::size_t at = 0; at < text.size(); at += cBlock )
            stream.Write( text.data() + at, std::int64_t( std::min( cBlock, text.size() - at ) ) );
    }
    CountBytes( state, text.size() );
}

MemoryStream& GetPacked()
{
    static MemoryStream s_packed;
    if ( s_packed.GetSize() == 0 )
        CompressedZStdStream( &s_packed, CompressedStreamMode::COMPRESS )
            .Write( GetText().data(), std::int64_t( GetText().size() ) );
    s_packed.Seek( 0, SeekOrigin::Start );
    return s_packed;
}

void DecompressZStd( benchmark::State& state )
{
    std::string in( ZSTD_DStreamInSize(), 0 );
    std::string block( cBlock, 0 );
    for ( auto _ : state )
    {
        MemoryStream& packed = GetPacked();
        ZSTD_DStream* stream = ZSTD_createDStream();
        while ( const std::int64_t count = packed.Read( in.data(), std::int64_t( in.size() ) ) )
            for ( ZSTD_inBuffer input{ in.data(), std::size_t( count ), 0 }; input.pos < input.size; )
            {
                ZSTD_outBuffer output{ block.data(), cBlock, 0 };
                ZSTD_decompressStream( stream, &output, &input );
            }
        ZSTD_freeDStream( stream );
    }
    CountBytes( state, GetText().size() );
}

void DecompressStream( benchmark::State& state )
{
    std::string block( cBlock, 0 );
    for ( auto _ : state )
    {
        CompressedZStdStream stream( &GetPacked(), CompressedStreamMode::DECOMPRESS );
        while ( stream.Read( block.data(), cBlock ) > 0 )
            ;
    }
    CountBytes( state, GetText().size() );
}

} // namespace

BENCHMARK( WriteC );
BENCHMARK( WriteStream );
BENCHMARK( ReadC );
BENCHMARK( ReadStream );
BENCHMARK( CompressZStd );
BENCHMARK( CompressStream );
BENCHMARK( DecompressZStd );
BENCHMARK( DecompressStream );
