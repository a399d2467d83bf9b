#include <cstdlib>
#include <filesystem>
#include <string>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>

#include <vorl/io/MemoryStream.h>
#include <vorl/io/NativeFilePosix.h>
#include <vorl/io/Path.h>

using namespace Vorl;

namespace
{

std::string Contents( const std::string& path )
{
    NativeFilePosix file;
    EXPECT_EQ( file.Open( path, FileMode::Read ), 1 );
    MemoryStream bytes( file );
    return { bytes.GetData(), std::size_t( bytes.GetSize() ) };
}

void WriteText( const std::string& path, const std::string& text )
{
    NativeFilePosix file;
    EXPECT_EQ( file.Open( path, FileMode::Create ), 1 );
    EXPECT_EQ( file.Write( text.data(), std::int64_t( text.size() ) ), std::int64_t( text.size() ) );
}

} // namespace

TEST( NativeFilePosix, OpensByMode )
{
    const TemporaryFolder folder;

    const struct
    {
        FileMode mode;
        const char* text;
        int openMissing;
        const char* afterWriting; ///< what "ab", written at once, makes of a file that holds "12345"
    } cases[] = {
        { FileMode::Read, "rb", -1, "12345" },
        { FileMode::Write, "wb", 1, "ab" },
        { FileMode::Update, "r+b", -1, "ab345" },
        { FileMode::Create, "w+b", 1, "ab" },
    };

    for ( const auto& [mode, text, openMissing, afterWriting] : cases )
    {
        ReportRecorder reports;
        const std::string missing = folder / ( std::string( "missing" ) + text );
        NativeFilePosix file;
        EXPECT_EQ( file.Open( missing, mode ), openMissing );
        EXPECT_EQ( file.IsOpen(), openMissing == 1 );
        if ( openMissing != 1 )
        {
            EXPECT_EQ( reports.TakeLines(),
                Texts{ "Failed to open file: `" + missing + "` in mode: `" + text + "`" } );
        }

        const std::string path = folder / "present";
        WriteText( path, "12345" );
        EXPECT_EQ( file.Open( path, mode ), 1 );
        file.Write( "ab", 2 );
        EXPECT_EQ( file.Close(), 1 );
        EXPECT_EQ( Contents( path ), afterWriting );
    }
}

TEST( NativeFilePosix, FindsFilesByEnginePaths )
{
    const TemporaryFolder folder;
    std::filesystem::create_directory( folder / "Bäume" );
    WriteText( ToNativePath( folder / "Bäume/Ahorn.txt" ).c_str(), "leaf" );
    EXPECT_TRUE( std::filesystem::is_regular_file( folder / "Bäume/Ahorn.txt" ) );
    EXPECT_EQ( Contents( folder / "Bäume\\Ahorn.txt" ), "leaf" );
}

TEST( NativeFilePosix, DoesNotOpenADirectory )
{
    const TemporaryFolder folder;
    ReportRecorder reports;
    NativeFilePosix file;
    EXPECT_EQ( file.Open( folder / "", FileMode::Read ), -1 );
    EXPECT_FALSE( file.IsOpen() );
}

TEST( NativeFilePosix, SeeksAndKeepsThePositionWhenAskedForTheSize )
{
    const TemporaryFolder folder;
    WriteText( folder / "file", std::string( 100, 'x' ) );
    NativeFilePosix file;
    file.Open( folder / "file", FileMode::Read );

    const struct
    {
        std::int64_t offset;
        SeekOrigin origin;
        std::int64_t answer;
        std::int64_t position;
    } cases[] = {
        { 40, SeekOrigin::Start, 40, 40 },
        { 5, SeekOrigin::Current, 5, 45 },
        { -50, SeekOrigin::Current, 45, 45 },
        { 10, SeekOrigin::End, 10, 110 },
    };

    for ( const auto& [offset, origin, answer, position] : cases )
    {
        EXPECT_EQ( file.Seek( offset, origin ), answer ) << offset;
        EXPECT_EQ( file.Tell(), position );
        EXPECT_EQ( file.GetSize(), 100 );
        EXPECT_EQ( file.Tell(), position );
    }
}

TEST( NativeFilePosix, TurnsFromReadingToWritingAndBack )
{
    const TemporaryFolder folder;
    WriteText( folder / "file", "0123456789" );
    NativeFilePosix file;
    file.Open( folder / "file", FileMode::Update );
    char buffer[2];
    EXPECT_EQ( file.Read( buffer, 2 ), 2 );
    EXPECT_EQ( file.Write( "ab", 2 ), 2 );
    EXPECT_EQ( file.Read( buffer, 2 ), 2 );
    EXPECT_EQ( std::string( buffer, 2 ), "45" );
    EXPECT_EQ( file.Write( "cd", 2 ), 2 );
    EXPECT_EQ( file.Flush(), 1 );
    EXPECT_EQ( Contents( folder / "file" ), "01ab45cd89" );
}

TEST( NativeFilePosix, IsNotHandedOnToOtherPrograms )
{
    const TemporaryFolder folder;
    const std::string path = folder / "file";
    NativeFilePosix file;
    EXPECT_EQ( file.Open( path, FileMode::Create ), 1 );
    EXPECT_NE( std::system( ( "readlink /proc/self/fd/* | grep -q " + path ).c_str() ), 0 );
}

TEST( NativeFilePosix, AnswersFailureWhileClosed )
{
    NativeFilePosix file;
    char buffer[4] = {};
    EXPECT_EQ( file.Read( buffer, 4 ), 0 );
    EXPECT_EQ( file.Write( buffer, 4 ), 0 );
    EXPECT_EQ( file.Seek( 0, SeekOrigin::Start ), -1 );
    EXPECT_EQ( file.Tell(), -1 );
    EXPECT_EQ( file.Flush(), -1 );
    EXPECT_EQ( file.Close(), -1 );
}

TEST( NativeFilePosix, TellsWhenTheDiskIsFull )
{
    NativeFilePosix file;
    if ( file.Open( "/dev/full", FileMode::Update ) != 1 )
        GTEST_SKIP() << "this system has no full device";
    file.Write( "ab", 2 );
    EXPECT_EQ( file.Flush(), -1 );
    EXPECT_EQ( file.Close(), -1 );

    file.Open( "/dev/full", FileMode::Update );
    file.Write( "ab", 2 );
    EXPECT_EQ( file.Close(), -1 );
}
