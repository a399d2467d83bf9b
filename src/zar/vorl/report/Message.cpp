#include <vorl/report/Message.h>

#include <cstdint>
#include <cstdlib>
#include <cstring>

namespace Vorl
{

Message::~Message()
{
    if ( m_text != m_inside )
        std::free( m_text );
}

void Message::Add( std::string_view text )
{
    if ( m_size + text.size() >= m_capacity )
    {
        const std::size_t capacity = ( m_size + text.size() + 1 ) * 2;
        char* grown = static_cast<char*>( std::malloc( capacity ) );
        if ( !grown )
            return; // a shorter message beats none
        std::memcpy( grown, m_text, m_size );
        if ( m_text != m_inside )
            std::free( m_text );
        m_text = grown;
        m_capacity = capacity;
    }
    std::memcpy( m_text + m_size, text.data(), text.size() );
    m_size += text.size();
    m_text[m_size] = 0;
}

void Message::Add( double value )
{
    char digits[40];
    const auto end =
        std::to_chars( digits, digits + sizeof( digits ), value, std::chars_format::general, 6 ).ptr;
    Add( std::string_view( digits, end ) );
}

void Message::Add( const void* address )
{
    char digits[20];
    const auto end = std::to_chars( digits, digits + sizeof( digits ), std::uintptr_t( address ), 16 ).ptr;
    Add( "0x" );
    Add( std::string_view( digits, end ) );
}

} // namespace Vorl
