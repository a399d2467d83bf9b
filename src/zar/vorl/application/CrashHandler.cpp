#include <vorl/application/CrashHandler.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <exception>

#include <pthread.h>
#include <semaphore.h>
#include <unistd.h>

#include <vorl/base/RunningScript.h>
#include <vorl/io/NativeFilePosix.h>
#include <vorl/io/Path.h>
#include <vorl/log/DeveloperBox.h>
#include <vorl/log/LogFile.h>
#include <vorl/platform/Thread.h>
#include <vorl/platform/UserFolder.h>
#include <vorl/platform/WindowScreenshot.h>
#include <vorl/report/Message.h>
#include <vorl/report/StackTrace.h>

namespace Vorl
{

namespace
{
constexpr int cSignals[] = { SIGABRT, SIGSEGV, SIGBUS, SIGFPE, SIGILL };

/// What passes between the thread that crashes and the one that writes the report.
struct Crash
{
    pid_t process = 0;
    std::atomic<bool> hasHappened = false;
    std::atomic<pthread_t> thread = 0;
    std::atomic<pthread_t> writer = 0;
    siginfo_t signal{};
    std::atomic<const char*> message = nullptr; ///< of an abort
    StackAddresses stack;
    std::atomic<bool> isAsking = false; ///< a box is on the screen
    sem_t started;                      ///< there is a crash, or the handler goes
    sem_t hasStack;
    sem_t written;
    struct sigaction previous[std::size( cSignals )];
    alignas( 16 ) char signalStack[64 * 1024]; ///< for when the main thread has used up its own
};

Crash g_crash;
std::atomic<CrashHandler*> gs_crashHandler = nullptr;

bool WaitSeconds( sem_t& semaphore, int seconds )
{
    timespec end;
    clock_gettime( CLOCK_REALTIME, &end );
    end.tv_sec += seconds;
    int result;
    do
        result = sem_timedwait( &semaphore, &end );
    while ( result != 0 && errno == EINTR );
    return result == 0;
}

void RestoreSignals()
{
    for ( std::size_t index = 0; index < std::size( cSignals ); ++index )
        sigaction( cSignals[index], &g_crash.previous[index], nullptr );
}

/// Has the report written, and makes the process as vulnerable as it was without the handler. Runs on the
/// thread that crashed, with any lock held and any memory damaged. The report's stack begins so many callers
/// further out.
[[gnu::noinline]] void HandleCrash( const char* message, const siginfo_t& signal, int skippedCallers )
{
    if ( getpid() != g_crash.process )
        return RestoreSignals(); // a forked process has no thread that would write

    const pthread_t self = pthread_self();
    if ( !g_crash.hasHappened.exchange( true ) )
    {
        g_crash.thread = self;
        g_crash.message = message;
        g_crash.signal = signal;
        sem_post( &g_crash.started );
        CaptureStackAddresses( g_crash.stack, 1 + skippedCallers );
    }
    else if ( self != g_crash.thread && self != g_crash.writer )
        for ( ;; )
            pause(); // one crash is enough

    // Also reached when taking the stack has crashed in turn, and when writing the report has.
    sem_post( &g_crash.hasStack );
    while ( self != g_crash.writer && !WaitSeconds( g_crash.written, 30 ) && g_crash.isAsking )
        ;
    RestoreSignals();
}

void OnSignal( int number, siginfo_t* info, void* )
{
    HandleCrash( nullptr, *info, 2 ); // this function and the system's, which has called it
    if ( info->si_code <= 0 )
        raise( number ); // sent by somebody; a fault repeats itself
}

void OnAbort( const char* message )
{
    HandleCrash( message, {}, 1 );
    std::abort();
}

/// Ends the program's output with a line.
void TellUser( const Message& line )
{
    // Lines of the log still wait there when it is not a terminal. The thread that crashed may be writing one.
    if ( ftrylockfile( stdout ) == 0 )
    {
        fflush_unlocked( stdout );
        funlockfile( stdout );
    }
    [[maybe_unused]] const auto written = write( STDERR_FILENO, line, line.View().size() );
}

void OnTerminate()
{
    try
    {
        if ( std::current_exception() )
            throw;
    }
    catch ( const std::exception& exception )
    {
        Abort( Message( "Unhandled exception: ", exception.what() ) );
    }
    catch ( ... )
    {
    }
    Abort( "Unhandled exception" );
}
} // namespace

CrashHandler::CrashHandler( UtfStringView applicationTitle, const WindowWin32& window )
    : m_applicationTitle( applicationTitle )
    , m_window( window )
    , m_basePath( GetReportFolderPath() )
{
    VORL_ASSERT( !gs_crashHandler );
    AppendPath( m_basePath, "crash_info" );
    CreateDirectories( m_basePath );
    const std::time_t now = std::time( nullptr );
    char name[64];
    std::strftime( name, sizeof( name ), "%Y-%m-%d_%H-%M-%S_", std::localtime( &now ) );
    AppendPath( m_basePath, Message( name, getpid() ).View() );
    m_reportPath = m_basePath + ".txt";
    g_crash.process = getpid();
    CaptureStackAddresses( g_crash.stack ); // prepares for the time when it matters

    sem_init( &g_crash.started, 0, 0 );
    sem_init( &g_crash.hasStack, 0, 0 );
    sem_init( &g_crash.written, 0, 0 );
    m_thread = std::thread( [this] { WaitForCrash(); } );
    gs_crashHandler = this;

    stack_t stack{};
    sigaltstack( nullptr, &stack );
    if ( stack.ss_flags & SS_DISABLE )
    {
        stack = { g_crash.signalStack, 0, sizeof( g_crash.signalStack ) };
        sigaltstack( &stack, nullptr );
    }

    struct sigaction action
    {
    };

    action.sa_sigaction = &OnSignal;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    for ( std::size_t index = 0; index < std::size( cSignals ); ++index )
        sigaction( cSignals[index], &action, &g_crash.previous[index] );
    m_previousFatalHandler = SetFatalHandler( &OnAbort );
    m_previousTerminateHandler = std::set_terminate( &OnTerminate );
}

CrashHandler::~CrashHandler()
{
    std::set_terminate( m_previousTerminateHandler );
    SetFatalHandler( m_previousFatalHandler );
    RestoreSignals();
    gs_crashHandler = nullptr;
    sem_post( &g_crash.started );
    m_thread.join();
}

void CrashHandler::WaitForCrash()
{
    SetCurrentThreadName( "CrashHandler" );
    g_crash.writer = pthread_self();
    while ( sem_wait( &g_crash.started ) != 0 )
        ;
    if ( !g_crash.hasHappened )
        return;
    WaitSeconds( g_crash.hasStack, 5 );
    WriteReport();
    sem_post( &g_crash.written );
}

void CrashHandler::WriteReport()
{
    const char* message = g_crash.message;
    Message text( m_applicationTitle.View(), "\n" );
    if ( message )
        text.Append( "Abort: ", message );
    else
        text.Append(
            "Signal: ", strsignal( g_crash.signal.si_signo ), " at address ", g_crash.signal.si_addr );
    char threadName[64] = "";
    pthread_getname_np( g_crash.thread, threadName, sizeof( threadName ) );
    text.Append( "\nThread: ", threadName );
    if ( const char* script = RunningScript::GetLastStarted(); *script )
        text.Append( "\nLast script: ", script );
    text.Append( "\n\nTrace:\n" );
    AppendStackTrace( text, g_crash.stack );

    const std::int64_t size = std::int64_t( text.View().size() );
    NativeFilePosix file;
    const bool isWritten = file.Open( m_reportPath, FileMode::Create ) == 1 &&
                           file.Write( text, size ) == size && file.Close() == 1;
    CreateMemDumpLog( ( m_basePath + ".log" ).c_str() );
    SaveWindowScreenshot( m_window.handle, m_window.hasFocus, m_basePath + ".bmp" );
    TellUser( Message( "The program has crashed. ",
        isWritten ? "A report is in " : "No report could be written to ", ToSystemPath( m_reportPath ).View(),
        isWritten ? "" : ", so here it is:\n", isWritten ? "" : text.View(), '\n' ) );

    // An abort has asked already.
    if ( !message && IsCrashDialogEnabled() && CanShowDeveloperBox() )
    {
        g_crash.isAsking = true;
        ShowAssertDialog( DeveloperBoxKind::Message, text, "", "" );
        g_crash.isAsking = false;
    }
}

UtfString GetCrashDumpPath()
{
    if ( !gs_crashHandler )
        VORL_ABORT( "gs_crashHandler != nullptr" );
    return gs_crashHandler.load()->GetReportPath();
}

} // namespace Vorl
