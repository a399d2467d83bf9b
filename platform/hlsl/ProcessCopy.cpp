#include <platform/hlsl/ProcessCopy.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdint>
#include <cstring>
#include <exception>
#include <memory>
#include <mutex>
#include <thread>

#include <fcntl.h>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Hlsl
{
namespace
{

constexpr rlim_t cMostMemory = 1 << 30; ///< beyond what this process has
constexpr rlim_t cMostSeconds = 5;      ///< of work on one call
constexpr unsigned cLongestWait = 20;   ///< in seconds, should it be for a lock that nobody will free
constexpr int cIdleMilliseconds = 1000;

using Work = void ( * )( Line& original );

void Limit( __rlimit_resource resource, rlim_t most )
{
    rlimit limit{};
    getrlimit( resource, &limit );
    limit.rlim_cur = std::min( most, limit.rlim_max );
    setrlimit( resource, &limit );
}

rlim_t GetAddressSpace()
{
    char text[32] = "";
    const int file = open( "/proc/self/statm", O_RDONLY );
    const bool isRead = read( file, text, sizeof( text ) - 1 ) > 0;
    close( file );
    return isRead ? std::strtoull( text, nullptr, 10 ) * rlim_t( getpagesize() ) : RLIM_INFINITY / 2;
}

/// Its end is nobody's business: no report of a crash, no memory dump. What the original closes has to be closed.
void PrepareCopy( int& socket )
{
    for ( int signal = 1; signal < SIGRTMIN; ++signal )
        std::signal( signal, SIG_DFL );
    sigset_t none;
    sigemptyset( &none );
    pthread_sigmask( SIG_SETMASK, &none, nullptr );
    std::set_terminate( [] { _exit( EXIT_FAILURE ); } );
    prctl( PR_SET_DUMPABLE, 0 ); // a limit would not keep it from a program that gathers crashes
    Limit( RLIMIT_AS, GetAddressSpace() + cMostMemory );

    constexpr int cStreams = 3;
    socket = dup2( socket, cStreams );
    close_range( cStreams + 1, ~0u, 0 );
    const int nothing = open( "/dev/null", O_RDWR );
    for ( int stream = 0; stream < cStreams; ++stream )
        dup2( nothing, stream );
    close( nothing );
}

/// What is thrown ends it: further up stands the game, which would go on a second time.
[[noreturn]] void Serve( int socket ) noexcept
{
    PrepareCopy( socket );
    Line original( socket );
    for ( pollfd wait{ socket, POLLIN }; poll( &wait, 1, cIdleMilliseconds ) > 0; )
    {
        const std::optional<std::string> call = original.Receive();
        Work work = nullptr;
        if ( !call || call->size() != sizeof( work ) )
            break;
        std::memcpy( &work, call->data(), sizeof( work ) );
        rusage usage{};
        getrusage( RUSAGE_SELF, &usage );
        Limit( RLIMIT_CPU, rlim_t( usage.ru_utime.tv_sec + usage.ru_stime.tv_sec ) + cMostSeconds );
        alarm( cLongestWait );
        original.Send( "" );
        work( original );
        alarm( 0 );
    }
    _exit( EXIT_SUCCESS );
}

class ProcessCopy
{
public:
    ProcessCopy()
    {
        int sockets[2] = { -1, -1 };
        socketpair( AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, sockets );
        m_process = fork();
        if ( m_process == 0 )
            Serve( sockets[1] );
        close( sockets[1] );
        m_line.emplace( sockets[0] );
    }

    ProcessCopy( const ProcessCopy& ) = delete;

    ~ProcessCopy()
    {
        if ( m_process < 0 )
            return;
        kill( m_process, SIGKILL );
        while ( waitpid( m_process, nullptr, 0 ) < 0 && errno == EINTR )
            ;
    }

    /// False when the system allows no more processes.
    bool IsThere() const { return m_process > 0; }

    Line& GetLine() { return *m_line; }

    /// False when it has ended.
    bool Call( Work work )
    {
        m_line->Send( { reinterpret_cast<const char*>( &work ), sizeof( work ) } );
        return m_line->Receive().has_value();
    }

private:
    pid_t m_process = -1;
    std::optional<Line> m_line;
};

} // namespace

Line::~Line()
{
    close( m_socket );
}

void Line::Send( std::string_view message )
{
    const std::uint64_t size = message.size();
    for ( std::string_view part :
        { std::string_view( reinterpret_cast<const char*>( &size ), sizeof( size ) ), message } )
        while ( !part.empty() )
        {
            const ssize_t sent = send( m_socket, part.data(), part.size(), MSG_NOSIGNAL );
            if ( sent < 0 && errno != EINTR )
                return;
            part.remove_prefix( std::size_t( std::max<ssize_t>( sent, 0 ) ) );
        }
}

std::optional<std::string> Line::Receive()
{
    std::uint64_t size = 0;
    if ( !ReceiveBytes( &size, sizeof( size ) ) || size > cMostMemory )
        return std::nullopt;
    std::string message( size, '\0' );
    return ReceiveBytes( message.data(), size ) ? std::optional( std::move( message ) ) : std::nullopt;
}

bool Line::ReceiveBytes( void* bytes, std::size_t size )
{
    while ( size > 0 )
    {
        const ssize_t received = recv( m_socket, bytes, size, MSG_WAITALL );
        if ( received == 0 || ( received < 0 && errno != EINTR ) )
            return false;
        bytes = static_cast<char*>( bytes ) + std::max<ssize_t>( received, 0 );
        size -= std::size_t( std::max<ssize_t>( received, 0 ) );
    }
    return true;
}

/// Where there can be no copy, and for sanitizers, which hang in that of a process with several threads. So they see
/// what crashes, too.
static void CallOnThread( Work work, const std::function<void( Line& copy )>& talk )
{
    int sockets[2] = { -1, -1 };
    socketpair( AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, sockets );
    const std::jthread thread(
        [work, socket = sockets[1]]
        {
            Line original( socket );
            try
            {
                work( original );
            }
            catch ( const std::bad_optional_access& ) // the talk has ended too early
            {
            }
        } );
    Line copy( sockets[0] );
    talk( copy );
}

void CallInCopy( Work work, const std::function<void( Line& copy )>& talk )
{
#ifdef VORL_SYSTEM_HEAP
    return CallOnThread( work, talk );
#endif
    // No lock is held during the talk, which may wait for those of others.
    static std::mutex s_lock;
    // Never destroyed, as others may still load shaders while the process ends. The copy ends with it.
    static auto& s_idle = *new std::unique_ptr<ProcessCopy>;
    std::unique_lock lock( s_lock );
    std::unique_ptr<ProcessCopy> copy = std::move( s_idle );
    lock.unlock();
    // One that was idle may just have ended.
    if ( !copy || !copy->Call( work ) )
    {
        copy = std::make_unique<ProcessCopy>();
        if ( !copy->IsThere() )
            return CallOnThread( work, talk );
        copy->Call( work );
    }
    talk( copy->GetLine() );
    lock.lock();
    std::swap( s_idle, copy ); // one is enough: what another thread has left there ends now
    lock.unlock();
}

} // namespace Hlsl
