#pragma once

#include <cstdint>
#include <stdexcept>
#include <string_view>

namespace Vorl
{

/// Goes through a file from outside, and throws where it ends too soon.
///
///     FileCursor file( bytes );
///     const std::uint64_t count = file.Skip( 6 ).Little( 4 );
class FileCursor
{
public:
    explicit FileCursor( std::string_view file )
        : m_file( file )
    {
    }

    std::uint64_t GetPlace() const { return m_place; }

    bool IsAtEnd() const { return m_place == m_file.size(); }

    FileCursor At( std::uint64_t place ) const { return FileCursor( m_file ).Skip( place ); }

    FileCursor& Skip( std::uint64_t count, std::uint64_t size = 1 )
    {
        if ( size != 0 && count > ( m_file.size() - m_place ) / size )
            throw std::runtime_error( "it is cut off" );
        m_place += count * size;
        return *this;
    }

    /// Skips bytes and answers them.
    std::string_view Take( std::uint64_t count, std::uint64_t size = 1 )
    {
        const std::uint64_t begin = m_place;
        Skip( count, size );
        return m_file.substr( begin, m_place - begin );
    }

    /// Answers what came before the mark.
    std::string_view SkipPast( char mark )
    {
        const std::string_view passed = m_file.substr( m_place, m_file.find( mark, m_place ) - m_place );
        Skip( passed.size() + 1 );
        return passed;
    }

    /// A number of so many bytes, the lowest first.
    std::uint64_t Little( unsigned size )
    {
        std::uint64_t number = 0;
        for ( unsigned byte = 0; byte < size; ++byte )
            number |= Byte() << 8 * byte;
        return number;
    }

    std::uint64_t Big( unsigned size )
    {
        std::uint64_t number = 0;
        for ( unsigned byte = 0; byte < size; ++byte )
            number = number << 8 | Byte();
        return number;
    }

    std::uint64_t Byte() { return std::uint8_t( m_file[Skip( 1 ).m_place - 1] ); }

private:
    std::string_view m_file;
    std::uint64_t m_place = 0;
};

} // namespace Vorl
