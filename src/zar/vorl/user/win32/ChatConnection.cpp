#include <vorl/user/win32/ChatConnection.h>

#include <cerrno>
#include <utility>

#include <netdb.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <vorl/base/OutsideText.h>

namespace Vorl
{

namespace
{

constexpr std::size_t cMaxUnsentBytes = 64 << 10;

bool ShouldTryAgain()
{
    return errno == EAGAIN || errno == EINTR;
}

} // namespace

ChatConnection::ChatConnection()
    : m_wake( eventfd( 0, EFD_CLOEXEC | EFD_NONBLOCK ) )
    , m_addresses( nullptr, &freeaddrinfo )
{
}

ChatConnection::~ChatConnection()
{
    for ( const int descriptor : { m_socket, m_wake } )
        if ( descriptor >= 0 )
            close( descriptor );
}

void ChatConnection::Wake()
{
    eventfd_write( m_wake, 1 );
}

void ChatConnection::Stop()
{
    m_isStopped = true;
    Wake();
}

int ChatConnection::Wait( int socket, int events )
{
    pollfd watched[] = { { m_wake, POLLIN, 0 }, { socket, short( events ), 0 } };
    poll( watched, std::size( watched ), -1 );
    eventfd_t wakes = 0;
    if ( watched[0].revents )
        eventfd_read( m_wake, &wakes );
    return watched[1].revents;
}

void ChatConnection::WaitForStop()
{
    while ( !m_isStopped )
        Wait( -1, 0 );
}

bool ChatConnection::Resolve( const UtfString& host, std::uint16_t port )
{
    const addrinfo wanted{ .ai_socktype = SOCK_STREAM };
    addrinfo* addresses = nullptr;
    if ( getaddrinfo( host.c_str(), Message( port ), &wanted, &addresses ) != 0 )
        return false;
    m_addresses.reset( addresses );
    return true;
}

bool ChatConnection::ConnectTo( int socket, const addrinfo& address )
{
    if ( connect( socket, address.ai_addr, address.ai_addrlen ) != 0 && errno != EINPROGRESS )
        return false;
    while ( !m_isStopped && !Wait( socket, POLLOUT ) )
        continue;
    int error = 0;
    socklen_t size = sizeof( error );
    return !m_isStopped && getsockopt( socket, SOL_SOCKET, SO_ERROR, &error, &size ) == 0 && error == 0;
}

bool ChatConnection::Connect( std::initializer_list<UtfStringView> firstLines )
{
    for ( const addrinfo* address = m_addresses.get(); address && !m_isStopped; address = address->ai_next )
    {
        const int candidate = socket(
            address->ai_family, address->ai_socktype | SOCK_NONBLOCK | SOCK_CLOEXEC, address->ai_protocol );
        if ( candidate < 0 )
            continue;
        if ( ConnectTo( candidate, *address ) )
        {
            const std::lock_guard lock( m_mutex );
            m_socket = candidate;
            for ( const UtfStringView line : firstLines )
                Queue( line );
            return true;
        }
        close( candidate );
    }
    return false;
}

void ChatConnection::SendLine( UtfStringView line )
{
    const std::lock_guard lock( m_mutex );
    if ( m_socket < 0 || m_unsent.size() > cMaxUnsentBytes )
        return;
    Queue( line );
    if ( !m_unsent.empty() )
        Wake(); // the reader sends the rest when there is room
}

void ChatConnection::Queue( UtfStringView line )
{
    m_unsent += WithoutControlCharacters( line ) + "\r\n";
    Flush();
}

void ChatConnection::Flush()
{
    const ssize_t sent = send( m_socket, m_unsent.data(), m_unsent.size(), MSG_NOSIGNAL );
    if ( sent >= 0 )
        m_unsent = UtfString( m_unsent.View().substr( std::size_t( sent ) ) );
    else if ( !ShouldTryAgain() )
        m_unsent.clear(); // the reader finds the connection lost
}

UtfStringView ChatConnection::Receive( char* buffer, std::size_t capacity )
{
    while ( !m_isStopped )
    {
        int events = POLLIN;
        {
            const std::lock_guard lock( m_mutex );
            if ( !m_unsent.empty() )
                Flush();
            events |= m_unsent.empty() ? 0 : POLLOUT;
        }
        if ( !( Wait( m_socket, events ) & ~POLLOUT ) )
            continue;
        const ssize_t count = recv( m_socket, buffer, capacity, 0 );
        if ( count > 0 )
            return { buffer, std::size_t( count ) };
        if ( count == 0 || !ShouldTryAgain() )
            break;
    }
    return {};
}

void ChatConnection::ReadLines( const std::function<void( UtfStringView )>& onLine )
{
    char buffer[4096];
    UtfString line;
    bool isTooLong = false;
    for ( UtfStringView bytes; !( bytes = Receive( buffer, sizeof( buffer ) ) ).empty(); )
        while ( !bytes.empty() && !m_isStopped )
        {
            const std::size_t end = bytes.find( '\n' );
            const UtfStringView piece = bytes.substr( 0, end );
            isTooLong |= line.size() + piece.size() > cMaxLineBytes;
            if ( !isTooLong )
                line += piece;
            if ( end == UtfStringView::npos )
                break;
            if ( !std::exchange( isTooLong, false ) )
                onLine( line.View().substr( 0, line.size() - line.View().ends_with( '\r' ) ) );
            line.clear();
            bytes.remove_prefix( end + 1 );
        }
    const std::lock_guard lock( m_mutex );
    close( std::exchange( m_socket, -1 ) );
}

} // namespace Vorl
