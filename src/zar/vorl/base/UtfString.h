#pragma once

#include <iosfwd>
#include <string>

#include <vorl/base/StringHash.h>
#include <vorl/memory/StlAllocatorProxy.h>

namespace Vorl
{

/// The engine's string: UTF-8 text that carries its allocator.
///
/// `size`, `data` and everything reached through a view count bytes. The operations that take or give a
/// position (`find`, `rfind`, `substr`, the constructor with a count) count code points, `npos` standing
/// for none or for the whole rest. Malformed text is walked byte by byte, never past its end.
class UtfString
{
public:
    using Storage = std::basic_string<char, std::char_traits<char>, StlAllocatorProxy<char>>;
    using value_type = char;
    static constexpr std::size_t npos = std::size_t( -1 );

    UtfString() = default;

    explicit UtfString( StlAllocatorProxy<char> allocator )
        : m_text( allocator )
    {
    }

    /// Null is no text, as in an assignment of `{}`.
    UtfString( const char* text )
        : m_text( text ? text : "" )
    {
    }

    UtfString( UtfStringView text )
        : m_text( text )
    {
    }

    /// The first `count` code points of a text.
    UtfString( const char* text, std::size_t count );

    UtfString& operator=( const char* text );
    UtfString& operator=( UtfStringView text );

    std::size_t size() const { return m_text.size(); }

    bool empty() const { return m_text.empty(); }

    const char* c_str() const { return m_text.c_str(); }

    const char* data() const { return m_text.data(); }

    char* data() { return m_text.data(); }

    const char* begin() const { return m_text.data(); }

    const char* end() const { return m_text.data() + m_text.size(); }

    operator UtfStringView() const { return { m_text.data(), m_text.size() }; }

    UtfStringView View() const { return *this; }

    void clear() { m_text.clear(); }

    void reserve( std::size_t bytes ) { m_text.reserve( bytes ); }

    void resize( std::size_t bytes, char fill = 0 ) { m_text.resize( bytes, fill ); }

    void push_back( char byte ) { m_text.push_back( byte ); }

    /// Takes the first `count` code points of a text.
    UtfString& assign( const char* text, std::size_t count );

    UtfString& append( UtfStringView text );

    UtfString& append( std::size_t count, char byte )
    {
        m_text.append( count, byte );
        return *this;
    }

    UtfString& operator+=( UtfStringView text ) { return append( text ); }

    UtfString& operator+=( char byte )
    {
        m_text.push_back( byte );
        return *this;
    }

    /// The number of code points.
    std::size_t Length() const;

    std::size_t find( UtfStringView needle, std::size_t position = 0 ) const;
    std::size_t rfind( UtfStringView needle ) const;
    UtfString substr( std::size_t position, std::size_t count = npos ) const;

    int compare( UtfStringView other ) const { return View().compare( other ); }

    Allocator* GetAllocator() const { return m_text.get_allocator().GetAllocator(); }

    /// The standard string inside, for what needs one.
    const Storage& GetStorage() const { return m_text; }

    // Compared and ordered by bytes, a shorter text first.
    friend bool operator==( const UtfString& left, const UtfString& right )
    {
        return left.compare( right ) == 0;
    }

    friend bool operator==( const UtfString& left, UtfStringView right )
    {
        return left.compare( right ) == 0;
    }

    friend bool operator==( const UtfString& left, const char* right ) { return left.compare( right ) == 0; }

    friend auto operator<=>( const UtfString& left, const UtfString& right )
    {
        return left.compare( right ) <=> 0;
    }

    friend auto operator<=>( const UtfString& left, UtfStringView right )
    {
        return left.compare( right ) <=> 0;
    }

    friend auto operator<=>( const UtfString& left, const char* right )
    {
        return left.compare( right ) <=> 0;
    }

private:
    Storage m_text;
};

UtfString operator+( const UtfString& left, UtfStringView right );
UtfString operator+( UtfString&& left, UtfStringView right );

std::ostream& operator<<( std::ostream& stream, const UtfString& text );

/// The engine's text in 16-bit units.
using WideString = std::basic_string<char16_t, std::char_traits<char16_t>, StlAllocatorProxy<char16_t>>;

} // namespace Vorl
