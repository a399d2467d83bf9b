#pragma once

#include <chrono>
#include <string>

#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <gtest/gtest.h>

#include <support/Eventually.h>

/// A chat server on the loopback address, played by the test itself. It waits ten seconds at most.
class LocalChatServer
{
public:
    /// It has its port, but refuses connections until it listens.
    LocalChatServer()
    {
        socklen_t size = sizeof( m_address );
        EXPECT_EQ( bind( m_listener, Address(), size ), 0 );
        getsockname( m_listener, Address(), &size );
    }

    ~LocalChatServer()
    {
        HangUp();
        close( m_listener );
    }

    std::uint16_t GetPort() const { return ntohs( m_address.sin_port ); }

    void Listen() { listen( m_listener, SOMAXCONN ); }

    /// Fills its queue, so that whoever connects hears nothing at all.
    void Stall()
    {
        listen( m_listener, 0 );
        m_client = socket( AF_INET, SOCK_STREAM, 0 );
        EXPECT_EQ( connect( m_client, Address(), sizeof( m_address ) ), 0 );
    }

    void Accept()
    {
        HangUp();
        ASSERT_TRUE( IsReadable( m_listener ) );
        m_client = accept( m_listener, nullptr, nullptr );
    }

    void HangUp()
    {
        if ( m_client >= 0 )
            close( std::exchange( m_client, -1 ) );
        m_received.clear();
    }

    void Send( std::string_view bytes )
    {
        EXPECT_EQ( send( m_client, bytes.data(), bytes.size(), MSG_NOSIGNAL ), ssize_t( bytes.size() ) );
    }

    void Say( const std::string& user, const std::string& message )
    {
        Send( ":" + user + "!" + user + "@host PRIVMSG #channel :" + message + "\r\n" );
    }

    /// The next line without its end; "(nothing)" when the client has gone or stays silent.
    std::string ReadLine()
    {
        std::size_t end;
        while ( ( end = m_received.find( "\r\n" ) ) == std::string::npos )
        {
            char buffer[4096];
            const ssize_t count = IsReadable( m_client ) ? recv( m_client, buffer, sizeof( buffer ), 0 ) : 0;
            if ( count <= 0 )
                return "(nothing)";
            m_received.append( buffer, std::size_t( count ) );
        }
        const std::string line = m_received.substr( 0, end );
        m_received.erase( 0, end + 2 );
        return line;
    }

private:
    static bool IsReadable( int descriptor )
    {
        pollfd watched{ descriptor, POLLIN, 0 };
        return poll( &watched, 1, 10'000 ) == 1;
    }

    sockaddr* Address() { return reinterpret_cast<sockaddr*>( &m_address ); }

    sockaddr_in m_address{ AF_INET, 0, { htonl( INADDR_LOOPBACK ) } };
    int m_listener = socket( AF_INET, SOCK_STREAM, 0 );
    int m_client = -1;
    std::string m_received;
};
