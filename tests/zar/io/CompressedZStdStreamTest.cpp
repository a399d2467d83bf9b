#include <string>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>
#include <zstd.h>

#include <vorl/io/CompressedZStdStream.h>
#include <vorl/io/MemoryStream.h>

using namespace Vorl;

namespace
{

/// Text that zstd shortens, but not to nothing.
std::string MakeText( std::size_t size )
{
    std::string text;
    unsigned number = 1;
    while ( text.size() < size )
        text += std::to_string( ( number = number * 1664525 + 1013904223 ) >> 20 ) + " leaves ";
    text.resize( size );
    return text;
}

void Compress( IOStream& target, const std::string& text )
{
    CompressedZStdStream stream( &target, CompressedStreamMode::COMPRESS );
    EXPECT_EQ( stream.Write( text.data(), std::int64_t( text.size() ) ), std::int64_t( text.size() ) );
}

/// Reads in pieces until there is nothing more.
std::string Decompress( MemoryStream& packed, std::int64_t piece )
{
    packed.Seek( 0, SeekOrigin::Start );
    CompressedZStdStream stream( &packed, CompressedStreamMode::DECOMPRESS );
    std::string text;
    std::string buffer( std::size_t( piece ), 0 );
    while ( const std::int64_t count = stream.Read( buffer.data(), piece ) )
        text.append( buffer, 0, std::size_t( count ) );
    return text;
}

} // namespace

TEST( CompressedZStdStream, GivesBackWhatWasWritten )
{
    for ( const std::size_t size : { 0, 1, 131072, 300000 } )
    {
        const std::string text = MakeText( size );
        MemoryStream packed;
        Compress( packed, text );

        std::string plain( size, 0 );
        EXPECT_EQ(
            ZSTD_decompress( plain.data(), size, packed.GetData(), std::size_t( packed.GetSize() ) ), size );
        EXPECT_EQ( plain, text );
        for ( const std::int64_t piece : { 777, 400000 } )
            EXPECT_EQ( Decompress( packed, piece ), text );
    }
}

TEST( CompressedZStdStream, ReadsFramesOfAnyMakerAndNumber )
{
    // So well compressed that all of it is inside zstd long before it has been read.
    const std::string zeros( 5000000, 0 );
    std::string frame( ZSTD_compressBound( zeros.size() ), 0 );
    frame.resize( ZSTD_compress( frame.data(), frame.size(), zeros.data(), zeros.size(), 1 ) );
    MemoryStream packed;
    packed.Write( frame.data(), std::int64_t( frame.size() ) );
    packed.Write( frame.data(), std::int64_t( frame.size() ) );
    EXPECT_EQ( Decompress( packed, 1000 ), zeros + zeros );
}

TEST( CompressedZStdStream, EndsAtBrokenData )
{
    const std::string text = MakeText( 300000 );
    MemoryStream packed;
    Compress( packed, text );

    ReportRecorder reports;
    const std::int64_t whole = packed.GetSize();
    packed.Resize( whole / 2 );
    std::string start = Decompress( packed, 5000 );
    EXPECT_FALSE( start.empty() );
    EXPECT_EQ( start, text.substr( 0, start.size() ) );
    EXPECT_EQ( reports.TakeLines(), Texts{ "The compressed data ends too early" } );

    std::fill_n( packed.GetData(), 100, 'x' );
    EXPECT_EQ( Decompress( packed, 5000 ), "" );
    EXPECT_EQ( reports.TakeLines().size(), 1u );
}

TEST( CompressedZStdStream, StopsWhenTheOtherStreamIsFull )
{
    struct FullStream final : IOStream
    {
        std::int64_t Read( void*, std::int64_t ) override { return 0; }

        std::int64_t Write( const void*, std::int64_t count ) override { return count / 2; }
    } target;

    const std::string text = MakeText( 1000000 );
    ReportRecorder reports;
    {
        CompressedZStdStream stream( &target, CompressedStreamMode::COMPRESS );
        EXPECT_LT( stream.Write( text.data(), std::int64_t( text.size() ) ), std::int64_t( text.size() ) );
        EXPECT_EQ( stream.Write( text.data(), 10 ), 0 );
    }
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
}

TEST( CompressedZStdStream, WorksInOneDirection )
{
    ReportRecorder reports;
    MemoryStream packed;
    char byte = 0;
    CompressedZStdStream writer( &packed, CompressedStreamMode::COMPRESS );
    EXPECT_THROW( writer.Read( &byte, 1 ), AbortReported );
    CompressedZStdStream reader( &packed, CompressedStreamMode::DECOMPRESS );
    EXPECT_EQ( reader.Write( &byte, 1 ), 0 );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
}
