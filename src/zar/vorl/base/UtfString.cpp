#include <vorl/base/UtfString.h>

#include <ostream>

#include <vorl/base/Utf8.h>

namespace Vorl
{

UtfString::UtfString( const char* text, std::size_t count )
{
    assign( text, count );
}

UtfString& UtfString::operator=( const char* text )
{
    m_text = text ? text : "";
    return *this;
}

UtfString& UtfString::operator=( UtfStringView text )
{
    m_text = text;
    return *this;
}

UtfString& UtfString::assign( const char* text, std::size_t count )
{
    const char* end = text;
    for ( ; count > 0 && *end != 0; --count )
        end = Utf8Advance( end, nullptr );
    m_text.assign( text, end );
    return *this;
}

UtfString& UtfString::append( UtfStringView text )
{
    m_text.append( text );
    return *this;
}

std::size_t UtfString::Length() const
{
    return Utf8Length( *this );
}

std::size_t UtfString::find( UtfStringView needle, std::size_t position ) const
{
    const std::size_t found = m_text.find( needle, Utf8ByteOffset( *this, position ) );
    return found == npos ? npos : Utf8Length( View().substr( 0, found ) );
}

std::size_t UtfString::rfind( UtfStringView needle ) const
{
    const std::size_t found = m_text.rfind( needle );
    return found == npos ? npos : Utf8Length( View().substr( 0, found ) );
}

UtfString UtfString::substr( std::size_t position, std::size_t count ) const
{
    const UtfStringView rest = View().substr( Utf8ByteOffset( *this, position ) );
    return rest.substr( 0, Utf8ByteOffset( rest, count ) );
}

UtfString operator+( const UtfString& left, UtfStringView right )
{
    UtfString sum( left );
    sum += right;
    return sum;
}

UtfString operator+( UtfString&& left, UtfStringView right )
{
    left += right;
    return std::move( left );
}

std::ostream& operator<<( std::ostream& stream, const UtfString& text )
{
    return stream << text.View();
}

} // namespace Vorl
