#include <string_view>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/io/CopyStream.h>
#include <vorl/io/MemoryStream.h>

using namespace Vorl;

namespace
{

std::string_view Text( const MemoryStream& stream, std::int64_t size )
{
    return { stream.GetData(), std::size_t( size ) };
}

MemoryStream Filled( std::int64_t size )
{
    MemoryStream stream;
    for ( std::int64_t i = 0; i < size; ++i )
        stream.Write( &"0123456789"[i % 10], 1 );
    return stream;
}

} // namespace

TEST( MemoryStream, GrowsByHalfUntilTheWriteFits )
{
    const char data[100] = {};
    MemoryStream stream;
    EXPECT_EQ( stream.Write( data, 16 ), 16 );
    EXPECT_EQ( stream.GetCapacity(), 16 );
    EXPECT_EQ( stream.Write( data, 84 ), 84 );
    EXPECT_EQ( stream.GetCapacity(), 121 );
    EXPECT_EQ( std::uintptr_t( stream.GetData() ) % 16, 0u );
}

TEST( MemoryStream, GrowsFromNothing )
{
    MemoryStream empty;
    MemoryStream copy( static_cast<SeekableStream&>( empty ) );
    EXPECT_EQ( copy.GetCapacity(), 0 );
    EXPECT_EQ( copy.Write( "a", 1 ), 1 );
    EXPECT_EQ( copy.Write( "b", 1 ), 1 );
    EXPECT_EQ( Text( copy, 2 ), "ab" );

    MemoryStream taken( std::move( copy ) );
    EXPECT_EQ( copy.GetSize(), 0 );
    EXPECT_EQ( copy.Write( "again", 5 ), 5 );
    EXPECT_EQ( Text( copy, 5 ), "again" );
    EXPECT_EQ( Text( taken, 2 ), "ab" );
}

TEST( MemoryStream, SeeksWithinItsBytes )
{
    MemoryStream stream = Filled( 20 );

    const struct
    {
        std::int64_t offset;
        SeekOrigin origin;
        std::int64_t position;
    } cases[] = {
        { -5, SeekOrigin::Start, 0 },
        { 7, SeekOrigin::Start, 7 },
        { -2, SeekOrigin::Current, 5 },
        { 100, SeekOrigin::Current, 20 },
        { 5, SeekOrigin::End, 15 },
        { -5, SeekOrigin::End, 20 },
    };

    for ( const auto& [offset, origin, position] : cases )
    {
        EXPECT_EQ( stream.Seek( offset, origin ), position ) << offset;
        EXPECT_EQ( stream.Tell(), position );
    }
}

TEST( MemoryStream, WritesInPlace )
{
    MemoryStream stream = Filled( 10 );
    stream.Seek( 4, SeekOrigin::Start );
    stream.Write( "ab", 2 );
    EXPECT_EQ( stream.GetSize(), 10 );
    EXPECT_EQ( Text( stream, 10 ), "0123ab6789" );
}

TEST( MemoryStream, ReadsNothingPastAShorterEnd )
{
    MemoryStream stream = Filled( 10 );
    char buffer[10];
    stream.Resize( 4 );
    EXPECT_EQ( stream.Read( buffer, 10 ), 0 );
    stream.Seek( 1, SeekOrigin::Start );
    EXPECT_EQ( stream.Read( buffer, 10 ), 3 );

    const char* data = stream.GetData();
    stream.Clear();
    EXPECT_EQ( stream.Read( buffer, 10 ), 0 );
    stream.Write( "ab", 2 );
    EXPECT_EQ( stream.GetData(), data );
    EXPECT_EQ( Text( stream, stream.GetSize() ), "ab" );
}

TEST( MemoryStream, CopiesWhatFollowsTheSourcesPosition )
{
    MemoryStream source = Filled( 10 );
    source.Seek( 6, SeekOrigin::Start );
    MemoryStream copy( static_cast<SeekableStream&>( source ) );
    EXPECT_EQ( copy.Tell(), 0 );
    EXPECT_EQ( Text( copy, copy.GetSize() ), std::string_view( "6789\0\0\0\0\0\0", 10 ) );
}

TEST( CopyStream, StopsAtTheEndOfTheSource )
{
    MemoryStream source = Filled( 300 );
    source.Seek( 0, SeekOrigin::Start );
    MemoryStream target;
    EXPECT_EQ( CopyStream( target, source, 1000 ), 300 );
    EXPECT_EQ( Text( target, target.GetSize() ), Text( source, 300 ) );

    source.Seek( 0, SeekOrigin::Start );
    EXPECT_EQ( CopyStream( target, source, 257 ), 257 );
    EXPECT_EQ( source.Tell(), 257 );
}

TEST( CopyStream, StopsAtATargetThatIsFull )
{
    struct FullStream final : IOStream
    {
        std::int64_t Read( void*, std::int64_t ) override { return 0; }

        std::int64_t Write( const void*, std::int64_t count ) override { return count / 2; }
    } target;

    MemoryStream source = Filled( 1000 );
    source.Seek( 0, SeekOrigin::Start );
    ReportRecorder reports;
    EXPECT_EQ( CopyStream( target, source, 1000 ), 256 );
    EXPECT_EQ( reports.TakeLines(), Texts{ "Error : CopyStream - read != wrote" } );
}
