#include <string_view>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/io/RamStream.h>
#include <vorl/io/ReadFwdCachedStream.h>

using namespace Vorl;

namespace
{

/// Bytes that tell their position.
RamStream Numbered( int size )
{
    MemoryStream bytes;
    for ( int i = 0; i < size; ++i )
        bytes.Write( &i, 1 );
    return RamStream( std::move( bytes ) );
}

class CountingStream final : public SeekableStream
{
public:
    std::int64_t Read( void* buffer, std::int64_t count ) override
    {
        reads.push_back( count );
        return m_bytes.Read( buffer, count );
    }

    std::int64_t Write( const void*, std::int64_t ) override { return 0; }

    std::int64_t Seek( std::int64_t offset, SeekOrigin origin ) override
    {
        return m_bytes.Seek( offset, origin );
    }

    std::int64_t Tell() override { return m_bytes.Tell(); }

    std::int64_t GetSize() override { return m_bytes.GetSize(); }

    std::vector<std::int64_t> reads;

private:
    RamStream m_bytes = Numbered( 4000 );
};

} // namespace

TEST( RamStream, ReadsOnlyWhatThereIs )
{
    RamStream stream = Numbered( 100 );

    const struct
    {
        std::int64_t offset;
        SeekOrigin origin;
        std::int64_t answer;
        std::int64_t position;
        std::int64_t read;
    } cases[] = {
        { 90, SeekOrigin::Start, 0, 90, 10 },
        { -97, SeekOrigin::Current, 1, 3, 20 },
        { -50, SeekOrigin::Current, 1, 0, 20 },
        { 10, SeekOrigin::End, 1, 100, 0 },
        { -5, SeekOrigin::End, 1, 95, 5 },
        { 500, SeekOrigin::Start, 0, 500, 0 },
        { -5, SeekOrigin::Start, 0, -5, 0 },
    };

    for ( const auto& [offset, origin, answer, position, read] : cases )
    {
        EXPECT_EQ( stream.Seek( offset, origin ), answer ) << offset;
        EXPECT_EQ( stream.Tell(), position ) << offset;
        unsigned char buffer[20] = {};
        EXPECT_EQ( stream.Read( buffer, 20 ), read ) << offset;
        EXPECT_EQ( stream.Tell(), position + read );
        EXPECT_EQ( buffer[0], read > 0 ? position : 0 );
    }
}

TEST( RamStream, CopiesShareBytesAndNotThePosition )
{
    RamStream first = Numbered( 10 );
    RamStream second = first;
    char buffer[4];
    first.Read( buffer, 4 );
    EXPECT_EQ( second.Tell(), 0 );
    second.Read( buffer, 1 );
    EXPECT_EQ( buffer[0], 0 );
    EXPECT_EQ( first.Tell(), 4 );
}

TEST( RamStream, CanBeEmptyAndCopied )
{
    const ReportRecorder reports;
    RamStream stream = Numbered( 0 );
    EXPECT_EQ( MemoryStream( stream ).GetSize(), 0 );
}

TEST( RamStream, ReportsWhatItCannotDo )
{
    RamStream stream = Numbered( 10 );
    char byte = 0;
    ReportRecorder reports;
    EXPECT_EQ( stream.Write( &byte, 1 ), 0 );
    EXPECT_EQ( stream.Read( &byte, 0 ), 0 );
    EXPECT_EQ( reports.TakeAssertions(), ( Texts{ "!\"Not implemented\"", "count > 0" } ) );
}

TEST( ReadFwdCachedStream, AsksTheSourceOnceForManyReads )
{
    CountingStream source;
    ReadFwdCachedStream stream( &source, 1024 );
    unsigned char buffer[2000];
    const auto read = [&]( std::int64_t count )
    {
        const std::int64_t position = stream.Tell();
        const std::int64_t got = stream.Read( buffer, count );
        for ( std::int64_t i = 0; i < got; ++i )
            EXPECT_EQ( buffer[i], ( position + i ) & 0xFF );
        EXPECT_EQ( source.Tell(), position + got );
        return got;
    };

    EXPECT_EQ( read( 8 ), 8 );
    EXPECT_EQ( read( 8 ), 8 );
    EXPECT_EQ( source.reads, std::vector<std::int64_t>{ 1024 } );

    source.Seek( 2000, SeekOrigin::Start );
    EXPECT_EQ( read( 100 ), 100 );
    EXPECT_EQ( source.reads.size(), 2u );
    EXPECT_EQ( read( 1500 ), 1500 ); // larger than the cache, which is then empty
    EXPECT_EQ( source.reads.back(), 1500 );
    source.Seek( 2000, SeekOrigin::Start );
    EXPECT_EQ( read( 8 ), 8 );
    EXPECT_EQ( source.reads.size(), 4u );

    source.Seek( 3990, SeekOrigin::Start );
    EXPECT_EQ( read( 100 ), 10 );
    EXPECT_EQ( read( 100 ), 0 );
    source.Seek( 9999, SeekOrigin::Start );
    EXPECT_EQ( read( 100 ), 0 );
}
