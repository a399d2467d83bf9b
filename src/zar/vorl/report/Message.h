#pragma once

#include <charconv>
#include <concepts>
#include <string_view>

namespace Vorl
{

/// A text for a report or a log line, joined from texts and numbers:
///
///     Assert( Message( "ERROR: index=", index, " is out of bounds=", size ) );
///
/// It lives on the C heap, so that the allocators can report with it too.
class Message
{
public:
    template<class... Parts>
    explicit Message( const Parts&... parts )
    {
        Append( parts... );
    }

    ~Message();

    Message( const Message& ) = delete;
    Message& operator=( const Message& ) = delete;

    operator const char*() const { return m_text; }

    std::string_view View() const { return { m_text, m_size }; }

    template<class... Parts>
    Message& Append( const Parts&... parts )
    {
        ( Add( parts ), ... );
        return *this;
    }

private:
    void Add( std::string_view text );

    void Add( const char* text ) { Add( std::string_view( text ? text : "" ) ); }

    void Add( char character ) { Add( std::string_view( &character, 1 ) ); }

    void Add( bool value ) { Add( value ? '1' : '0' ); }

    template<std::integral Number>
    void Add( Number value )
    {
        char digits[24];
        Add( std::string_view( digits, std::to_chars( digits, digits + sizeof( digits ), value ).ptr ) );
    }

    void Add( double value );
    void Add( const void* address );

    char m_inside[200] = "";
    char* m_text = m_inside;
    std::size_t m_size = 0;
    std::size_t m_capacity = sizeof( m_inside );
};

} // namespace Vorl
