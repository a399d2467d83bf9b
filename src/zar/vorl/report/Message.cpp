#include <vorl/report/Message.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace Vorl
{

Message::~Message()
{
    if ( m_text != m_inside )
        std::free( m_text );
}

void Message::Append( std::string_view text )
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

void Message::Append( double value )
{
    char digits[40];
    Append( std::string_view( digits,
        std::to_chars( digits, digits + sizeof( digits ), value, std::chars_format::general, 9 ).ptr ) );
}

} // namespace Vorl
