// fuzz [READER [CASE | FILE]]
//
// Gives damaged files to the readers of outside data. Each has a moment; the one that is named goes on until it is
// stopped. What crashes, hangs or eats memory is told with its case, which can be tried again alone:
//
//     cmake --preset asan && ninja -C build/asan fuzz && build/asan/tests/whole/fuzz/fuzz blueprints
//     build/asan/tests/whole/fuzz/fuzz blueprints 1234
//
// The bytes of the last case are then in "fuzz_case" in the working folder. A file instead of a number is read as is.

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <iostream>
#include <optional>

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <platform/xaudio2/Host.h>
#include <support/TemporaryFolder.h>
#include <support/WholeFiles.h>
#include <vorl/log/DeveloperBox.h>

#include "Readers.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

/// The sanitizers see faults before the crash handler does.
extern "C" const char* __asan_default_options()
{
    return "handle_segv=2:handle_sigbus=2:handle_sigfpe=2:handle_abort=2:detect_leaks=0:hard_rss_limit_mb="
           "6000:"
           "allocator_may_return_null=0:max_allocation_size_mb=3000";
}

extern "C" const char* __ubsan_default_options()
{
    return "halt_on_error=1:print_stacktrace=1";
}

namespace
{

constexpr auto cTurn = 300ms;     ///< of each reader when all are tried
constexpr auto cLongestRun = 60s; ///< then a fresh process goes on, as names and logs are kept
constexpr auto cLongestCase = 30s;
constexpr long cMostKilobytes = 1 << 20; ///< that one case may take

struct Options
{
    const Reader* only = nullptr;
    std::optional<unsigned> onlyCase;
    std::optional<Sample> file; ///< in place of the damaged ones
};

/// What the process that reads tells the one that watches it.
struct Progress
{
    std::atomic<std::size_t> reader = 0;
    std::atomic<unsigned> next = 0; ///< behind the case that is under way
};

long GetPeakKilobytes()
{
    rusage usage{};
    getrusage( RUSAGE_SELF, &usage );
    return usage.ru_maxrss;
}

class FuzzedGame final : public FrameByFrameGame
{
public:
    FuzzedGame( Yard::GameOptions gameOptions, const Options& options, Progress& progress )
        : FrameByFrameGame( gameOptions )
        , m_data( gameOptions.dataFolder.c_str() )
        , m_options( options )
        , m_progress( progress )
    {
    }

private:
    void Work() override
    {
        Game::Work();
        const auto end = Clock::now() + cLongestRun;
        const std::span<const Reader> readers = GetReaders();
        for ( ; m_progress.reader < readers.size() && Clock::now() < end;
              m_progress.next = 0, ++m_progress.reader )
            if ( const Reader& reader = readers[m_progress.reader];
                 !m_options.only || &reader == m_options.only )
                if ( !Try( reader, m_options.only ? end : Clock::now() + cTurn ) )
                    break;
        RequestExit();
    }

    /// False when there is more to do.
    bool Try( const Reader& reader, Clock::time_point end )
    {
        const std::vector<Sample> samples = reader.makeSamples( *this, m_data );
        while ( Clock::now() < end )
        {
            const unsigned number = m_options.onlyCase.value_or( m_progress.next );
            m_progress.next = number + 1;
            const Sample sample = m_options.file ? *m_options.file : Damage( samples, Chance( number + 1 ) );
            if ( m_options.onlyCase && !m_options.file )
                WriteWholeFile( std::filesystem::current_path() / "fuzz_case", sample.bytes );
            const long before = GetPeakKilobytes();
            try
            {
                reader.read( *this, sample );
            }
            catch ( const std::exception& )
            {
            }
            if ( const long taken = GetPeakKilobytes() - before; taken > cMostKilobytes )
            {
                std::cerr << "It takes " << taken / 1024 << " MB for " << sample.bytes.size() << " bytes.\n";
                std::_Exit( EXIT_FAILURE );
            }
            if ( m_options.onlyCase )
                return true;
        }
        return !m_options.only;
    }

    const std::filesystem::path m_data;
    const Options m_options;
    Progress& m_progress;
};

int Run( const Options& options, Progress& progress, const std::filesystem::path& folder )
{
    const std::filesystem::path samples = SAMPLES, data = folder / "data";
    const auto copy = [&]( const char* from, const char* to )
    {
        using enum std::filesystem::copy_options;
        std::filesystem::copy( samples / from, data / to, recursive | overwrite_existing );
    };
    std::filesystem::create_directories( data );
    for ( const char* file : { "crate.fbx", "reed.fbx", "crate_wood.tga" } )
        copy( file, file );
    copy( "fountain", "fountain" );
    copy( "gui", "screens" );
    copy( "game/data", "" );

    setenv( "HOME", folder.c_str(), true );
    if ( !std::freopen( "/dev/null", "w", stdout ) )
        return EXIT_FAILURE;
    Vorl::SetDeveloperBoxPresenter( nullptr );
    XAudio2::GetHost().Reset( { XAudio2::Drive::Hand } );
    auto game = Vorl::MakeUnique<FuzzedGame>(
        Yard::GameOptions{ ( data / "" ).c_str(), { "dx11" } }, options, progress );
    game->GetDesc().m_displaySize = { 64, 36 };
    return Vorl::RunApplication( std::move( game ), {} );
}

/// Runs the readers from where the last process ended in one of its own. Answers what went wrong, or nothing.
std::string Watch( const Options& options, Progress& progress )
{
    const TemporaryFolder folder;
    const pid_t child = fork();
    if ( child == 0 )
    {
        prctl( PR_SET_PDEATHSIG, SIGKILL );
        std::_Exit( Run( options, progress, folder / "" ) );
    }
    int status = 0;
    unsigned seen = progress.next;
    for ( auto since = Clock::now(); waitpid( child, &status, WNOHANG ) == 0; usleep( 20'000 ) )
        if ( const unsigned next = progress.next; next != seen )
        {
            seen = next;
            since = Clock::now();
        }
        else if ( Clock::now() - since > cLongestCase )
        {
            kill( child, SIGKILL );
            waitpid( child, &status, 0 );
            return "hangs";
        }
    if ( status == 0 )
        return "";
    for ( const auto& entry : std::filesystem::recursive_directory_iterator( folder / "" ) )
        if ( entry.path().parent_path().filename() == "crash_info" && entry.path().extension() == ".txt" )
            std::cerr << ReadWholeFile( entry.path() ).substr( 0, 4000 ) << '\n';
    return "fails";
}

} // namespace

int main( int count, char** arguments )
{
    const std::span<const Reader> readers = GetReaders();
    Options options;
    if ( count > 1 )
    {
        const auto found = std::ranges::find( readers, std::string_view( arguments[1] ), &Reader::name );
        if ( found == readers.end() )
        {
            std::cerr << "Usage: fuzz [READER [CASE | FILE]], where READER is one of";
            for ( const Reader& reader : readers )
                std::cerr << ' ' << reader.name;
            std::cerr << '\n';
            return EXIT_FAILURE;
        }
        options.only = &*found;
    }
    if ( count > 2 )
    {
        options.onlyCase = unsigned( std::strtoul( arguments[2], nullptr, 10 ) );
        if ( const std::filesystem::path file = arguments[2]; exists( file ) )
            options.file = { file.filename(), ReadWholeFile( file ) };
    }

    void* const shared =
        mmap( nullptr, sizeof( Progress ), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0 );
    Progress& progress = *new ( shared ) Progress;
    int exitCode = EXIT_SUCCESS;
    while ( progress.reader < readers.size() )
    {
        const std::string fault = Watch( options, progress );
        if ( !fault.empty() )
        {
            exitCode = EXIT_FAILURE;
            if ( progress.next == 0 )
                return std::cerr << "The game does not start.\n", exitCode;
            std::cerr << "fuzz " << readers[progress.reader].name << ' ' << progress.next - 1 << ' ' << fault
                      << ".\n";
            if ( !options.only )
            {
                ++progress.reader;
                progress.next = 0;
            }
        }
        else if ( options.only )
            std::cerr << progress.next << " cases\n";
        if ( options.onlyCase )
            break;
    }
    return exitCode;
}
