#include <vorl/perf/TraceFile.h>

#include <cerrno>
#include <chrono>
#include <cmath>

#include <pthread.h>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{
/// In nanoseconds: how long a thread that goes on recording keeps events out of the file.
constexpr std::int64_t cLongestWait = 100'000'000;

std::int64_t Now()
{
    return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::nanoseconds( 1 );
}

unsigned NextId()
{
    static constinit std::atomic<unsigned> last = 0;
    return ++last;
}

/// The text in a form that can stand between the quotes of JSON.
UtfString Escape( UtfStringView text )
{
    UtfString escaped;
    for ( const char character : text )
    {
        if ( character == '"' || character == '\\' )
            escaped += '\\';
        escaped += static_cast<unsigned char>( character ) < ' ' ? ' ' : character;
    }
    return escaped;
}

/// Nanoseconds as the microseconds of trace events.
Message Microseconds( std::int64_t time )
{
    return Message( time / 1000, '.', time / 100 % 10, time / 10 % 10, time % 10 );
}
} // namespace

/// What one thread has recorded. Only that thread touches it, until the profiler has let go of the file.
struct TraceFile::Thread
{
    unsigned token; ///< of the thread, in all recordings
    int id;
    std::int64_t flushedAt;
    UtfString text;                 ///< events that are not in the file yet
    Vector<std::int64_t> openSince; ///< when the zones and frames began that are still open
};

TraceFile::TraceFile( UtfStringView path )
    : m_id( NextId() )
    , m_start( Now() )
{
    if ( m_file.Open( path, FileMode::Create ) != 1 )
        return;
    const Message first( "[{\"ph\":\"M\",\"pid\":1,\"name\":\"process_name\",\"args\":{\"name\":\"",
        Escape( program_invocation_short_name ).View(), "\"}}" );
    Append( first.View() );
    Profiler::Instance()->AddPlugin( this );
}

TraceFile::~TraceFile()
{
    if ( !IsOpen() )
        return;
    Profiler::Instance()->RemovePlugin( this );
    for ( const UniquePtr<Thread>& thread : m_threads )
        Flush( *thread );
}

TraceFile::Thread& TraceFile::GetThread()
{
    struct Known
    {
        unsigned recording = 0;
        Thread* thread = nullptr;
    };

    thread_local Known recent[4];
    Known& known = recent[m_id % std::size( recent )];
    if ( known.recording != m_id )
        known = { m_id, &FindOrAddThread() };
    return *known.thread;
}

TraceFile::Thread& TraceFile::FindOrAddThread()
{
    thread_local const unsigned token = NextId();
    const std::lock_guard lock( m_mutex );
    for ( const UniquePtr<Thread>& thread : m_threads )
        if ( thread->token == token )
            return *thread;
    m_threads.push_back( MakeUnique<Thread>( Thread{ token, int( m_threads.size() ) + 1, Now() } ) );
    char name[64] = "";
    pthread_getname_np( pthread_self(), name, sizeof( name ) );
    Add( *m_threads.back(), "M", "thread_name",
        Message( "\"args\":{\"name\":\"", Escape( name ).View(), "\"}" ) );
    return *m_threads.back();
}

void TraceFile::Add( Thread& thread, const char* phase, const char* name, const Message& rest )
{
    thread.text += Message( ",\n{\"ph\":\"", phase, "\",\"pid\":1,\"tid\":", thread.id, ",\"name\":\"",
        Escape( name ).View(), "\",", rest.View(), '}' )
                       .View();
}

void TraceFile::BeginZone( const ProfilerZone& )
{
    GetThread().openSince.push_back( Now() );
}

void TraceFile::EndZone( const ProfilerZone& zone )
{
    Close( zone.name,
        Message( "\"cat\":\"zone\",\"args\":{\"function\":\"", Escape( zone.location.function_name() ).View(),
            "\",\"place\":\"", Escape( LocationText( zone.location ).c_str() ).View(), "\"}" ) );
}

void TraceFile::BeginFrame( const char* )
{
    GetThread().openSince.push_back( Now() );
}

void TraceFile::EndFrame( const char* name )
{
    Close( name, Message( "\"cat\":\"frame\"" ) );
    Flush( GetThread() );
}

void TraceFile::Close( const char* name, const Message& rest )
{
    Thread& thread = GetThread();
    if ( thread.openSince.empty() )
        return; // it began before the recording
    const std::int64_t start = thread.openSince.back();
    thread.openSince.pop_back();
    const std::int64_t end = Now();
    Add( thread, "X", name,
        Message( "\"ts\":", Microseconds( start - m_start ).View(),
            ",\"dur\":", Microseconds( end - start ).View(), ',', rest.View() ) );
    if ( thread.text.size() > 64 * 1024 || end - thread.flushedAt > cLongestWait )
        Flush( thread );
}

void TraceFile::ReportValue( const char* name, float value, int )
{
    if ( !std::isfinite( value ) )
        return; // JSON has no word for it
    Add( GetThread(), "C", name,
        Message( "\"ts\":", Microseconds( Now() - m_start ).View(), ",\"args\":{\"value\":", value, '}' ) );
}

void TraceFile::Flush( Thread& thread )
{
    const std::lock_guard lock( m_mutex );
    Append( thread.text.View() );
    thread.text.clear();
    thread.flushedAt = Now();
}

void TraceFile::Append( UtfStringView events )
{
    // The file is complete after each call, whenever the program crashes; the next one overwrites its end.
    constexpr UtfStringView cEnd = "\n]\n";
    m_file.Write( events.data(), std::ssize( events ) );
    m_file.Write( cEnd.data(), std::ssize( cEnd ) );
    m_file.Flush();
    m_file.Seek( -std::ssize( cEnd ), SeekOrigin::Current );
}

} // namespace Vorl
