#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <unistd.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>

#include <vorl/log/LogFile.h>
#include <vorl/log/LogStats.h>
#include <vorl/platform/UserFolder.h>
#include <vorl/report/Message.h>

using namespace Vorl;

namespace
{

namespace fs = std::filesystem;

/// Gives the process a home and a temporary folder of its own.
class LogFileTest : public testing::Test
{
protected:
    LogFileTest()
    {
        setenv( "HOME", ( m_folder / "home" ).c_str(), 1 );
        fs::create_directory( m_folder / "temporary" );
        setenv( "TMPDIR", ( m_folder / "temporary" ).c_str(), 1 );
        MoveLogToUserFolder();
    }

    ~LogFileTest() override
    {
        SetUserFolderName( "" );
        unsetenv( "HOME" );
        unsetenv( "TMPDIR" );
        MoveLogToUserFolder();
    }

    static Texts ReadLines( const fs::path& path )
    {
        std::ifstream file( path );
        Texts lines;
        for ( std::string line; std::getline( file, line ); )
            lines.push_back( line );
        return lines;
    }

    TemporaryFolder m_folder;
    ReportRecorder m_reports;
};

} // namespace

TEST_F( LogFileTest, StaysInTheTemporaryFolderWhereTheUsersCannotBeWritten )
{
    LogWithoutLocation( "before the application" );
    fs::create_directories( m_folder / "home/.config" );
    std::ofstream( m_folder / "home/.config/user-dirs.dirs" ) << "XDG_DOCUMENTS_DIR=\"/proc/self\"\n";
    SetUserFolderName( "task" ); // not even root can make files there
    MoveLogToUserFolder();
    LogWithoutLocation( "after it" );
    EXPECT_TRUE(
        ReadLines( m_folder / "temporary/test_zar_log/vorl_logs.txt" ).back().ends_with( "after it" ) );
}

TEST_F( LogFileTest, GoesOnInTheFolderOfTheApplication )
{
    LogWithoutLocation( "before the application" );
    const fs::path early = m_folder / "temporary/test_zar_log/vorl_logs.txt";
    ASSERT_TRUE( fs::exists( early ) );
    const std::size_t count = ReadLines( early ).size();

    SetUserFolderName( "Anvil" );
    MoveLogToUserFolder();
    MoveLogToUserFolder();
    LogWithLocation( "after it" );

    const Texts lines = ReadLines( m_folder / "home/Documents/Anvil/vorl_logs.txt" );
    ASSERT_EQ( lines.size(), count + 1 );
    EXPECT_THAT(
        lines[count - 1], testing::MatchesRegex( "[0-9]{2}:[0-9]{2}:[0-9]{2}: before the application" ) );
    EXPECT_THAT( lines[count],
        testing::MatchesRegex( "[0-9]{2}:[0-9]{2}:[0-9]{2}: tests/zar/log/LogFileTest:[0-9]+ - after it" ) );
    EXPECT_FALSE( fs::exists( early ) );
}

TEST_F( LogFileTest, LinesOfManyThreadsStayWhole )
{
    constexpr int cThreads = 8;
    constexpr int cLines = 100;
    const std::string text( 100, 'x' );
    const auto place = std::source_location::current();
    const std::uint64_t bytesBefore = GetLogStats()->GetBytes( place );
    const std::uint64_t totalBefore = GetLogStats()->GetTotalBytes();

    std::vector<std::thread> threads;
    for ( int thread = 0; thread < cThreads; ++thread )
        threads.emplace_back(
            [&]
            {
                for ( int i = 0; i < cLines; ++i )
                    LogWithLocation( text.c_str(), place );
            } );
    for ( std::thread& thread : threads )
        thread.join();

    const fs::path copy = m_folder / "dump.txt";
    CreateMemDumpLog( copy.c_str() );
    LogWithoutLocation( "the log goes on" );

    const std::string line = Message( LocationText( place ).c_str(), " - ", text ).View().data();
    const auto isWhole = [&]( const std::string& written )
    { return written.size() == line.size() + 10 && written.ends_with( line ); };
    const Texts copied = ReadLines( copy );
    EXPECT_EQ( std::ranges::count_if( copied, isWhole ), cThreads * cLines );
    Texts present = ReadLines( m_folder / "temporary/test_zar_log/vorl_logs.txt" );
    EXPECT_THAT( present.back(), testing::EndsWith( "the log goes on" ) );
    present.pop_back();
    EXPECT_EQ( present, copied );

    const std::uint64_t bytes = ( line.size() + 11 ) * cThreads * cLines;
    EXPECT_EQ( GetLogStats()->GetBytes( place ) - bytesBefore, bytes );
    EXPECT_GE( GetLogStats()->GetTotalBytes() - totalBefore, bytes );
}

TEST_F( LogFileTest, ADumpThatCannotBeCreatedIsLogged )
{
    CreateMemDumpLog( "/nowhere/at/all" );
    EXPECT_THAT( m_reports.TakeLines(), testing::ElementsAre( testing::StartsWith( "Failed to open file: " ),
                                            "Cannot create memdump log file" ) );
}

namespace
{

/// Logs before `main` and when the process ends, as static objects do.
struct LastWords
{
    const char* text = nullptr;

    LastWords() { LogWithoutLocation( "early words" ); }

    ~LastWords()
    {
        if ( text )
            LogWithoutLocation( text );
    }
} g_lastWords;

} // namespace

TEST_F( LogFileTest, HoldsWhatStaticObjectsSay )
{
    const fs::path path = m_folder / "temporary/test_zar_log/vorl_logs.txt";
    const auto run = []
    {
        LogWithoutLocation( "first words" );
        g_lastWords.text = "last words";
        std::exit( 0 );
    };
    EXPECT_EXIT( run(), testing::ExitedWithCode( 0 ), "" );
    const Texts lines = ReadLines( path );
    ASSERT_GE( lines.size(), 2 );
    EXPECT_THAT( lines, testing::Contains( testing::EndsWith( "early words" ) ) );
    EXPECT_THAT( lines[lines.size() - 2], testing::EndsWith( "first words" ) );
    EXPECT_THAT( lines.back(), testing::EndsWith( "last words" ) );
}

TEST_F( LogFileTest, RunsSideBySideKeepTheirOwn )
{
    SetUserFolderName( "Anvil" );
    const fs::path folder = m_folder / "home/Documents/Anvil";
    fs::create_directories( folder );
    std::ofstream( folder / "vorl_logs.txt" ) << "of a run that goes on\n";
    std::ofstream( folder / "vorl_logs_2.txt" ) << "of a run that has ended\n";
    const int other = open( ( folder / "vorl_logs.txt" ).c_str(), O_RDONLY );
    ASSERT_EQ( flock( other, LOCK_EX ), 0 );

    MoveLogToUserFolder();
    LogWithoutLocation( "of this one" );
    close( other );

    EXPECT_EQ( ReadLines( folder / "vorl_logs.txt" ), Texts{ "of a run that goes on" } );
    const Texts lines = ReadLines( folder / "vorl_logs_2.txt" );
    EXPECT_THAT( lines, testing::Not( testing::Contains( "of a run that has ended" ) ) );
    EXPECT_THAT( lines, testing::Contains( testing::EndsWith( "of this one" ) ) );
    const int third = open( ( folder / "vorl_logs_2.txt" ).c_str(), O_RDONLY );
    EXPECT_NE( flock( third, LOCK_EX | LOCK_NB ), 0 );
    close( third );
}

TEST( LogFileDeathTest, ReportsNeedNoMemory )
{
#ifdef VORL_SYSTEM_HEAP
    GTEST_SKIP() << "sanitizers cannot do without memory";
#endif
    const auto run = []
    {
        dup2( STDERR_FILENO, STDOUT_FILENO );
        const rlimit none{ 0, 0 };
        setrlimit( RLIMIT_AS, &none );
        for ( std::size_t size = 4096; size > 0; size -= 8 )
            for ( void* volatile block = &size; block; )
                block = std::malloc( size );
        Assert( "still heard" );
        Abort( "the end" );
    };
    EXPECT_EXIT( run(), testing::KilledBySignal( SIGABRT ), "ASSERT. still heard.*ABORT. the end" );
}

TEST( LogFileDeathTest, LinesReachTheConsoleWithoutAFile )
{
    // In a process of its own, which has never had a log: static objects have tried in vain too.
    GTEST_FLAG_SET( death_test_style, "threadsafe" );
    setenv( "TMPDIR", "/dev/null", 1 );
    const auto run = []
    {
        dup2( STDERR_FILENO, STDOUT_FILENO );
        LogWithoutLocation( "one" );
        LogWithoutLocation( "two" );
        std::exit( 0 );
    };
    EXPECT_EXIT( run(), testing::ExitedWithCode( 0 ),
        ": one\n.*Failed to open file.*\nCannot create log file.*: two\n.*Failed to open file" );
    unsetenv( "TMPDIR" );
}
