#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

#include <vorl/base/UtfString.h>

struct addrinfo;

namespace Vorl
{

/// Lines to and from a chat server, for one session. One thread resolves, connects and reads; any thread sends
/// and stops, and neither of these ever waits for the server.
class ChatConnection
{
public:
    /// Longer lines are dropped.
    static constexpr std::size_t cMaxLineBytes = 8 << 10;

    ChatConnection();
    ~ChatConnection();

    /// False when the system had nothing left to wake the reader with.
    bool IsUsable() const { return m_wake >= 0; }

    /// The one call that Stop does not end.
    bool Resolve( const UtfString& host, std::uint16_t port );

    /// Connects, and sends the given lines before all others.
    bool Connect( std::initializer_list<UtfStringView> firstLines );

    /// Hands on each whole line without its end, until it is stopped or the connection is lost. Then it hangs up.
    void ReadLines( const std::function<void( UtfStringView line )>& onLine );

    void WaitForStop();

    /// Sends a line without its control characters. It is lost without a connection, and when the server has
    /// long taken nothing.
    void SendLine( UtfStringView line );

    void Stop();

    bool IsStopped() const { return m_isStopped; }

private:
    /// Waits until the socket is ready for one of the events or the reader is woken; answers what is ready.
    int Wait( int socket, int events );
    void Wake();
    bool ConnectTo( int socket, const addrinfo& address );

    /// The next bytes, as many as fit; none once it is stopped or the connection is lost.
    UtfStringView Receive( char* buffer, std::size_t capacity );

    // With the mutex held.
    void Queue( UtfStringView line );
    void Flush();

    const int m_wake;
    std::atomic<bool> m_isStopped = false;
    std::unique_ptr<addrinfo, void ( * )( addrinfo* )> m_addresses;

    std::mutex m_mutex;
    int m_socket = -1; ///< only the reader changes it
    UtfString m_unsent;
};

} // namespace Vorl
