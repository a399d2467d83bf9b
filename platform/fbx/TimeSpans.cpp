#include "TimeSpans.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstring>

namespace Fbx
{

namespace
{

constexpr double TicksPerSecond = 46186158000;

/// So long before and twice as long after the start of time the parser sees animations begin and end.
constexpr double Weeks = 1e6;

/// Skips a text of the binary form: a letter, the length and the bytes.
bool SkipText( std::string_view file, std::size_t& at )
{
    std::uint32_t length;
    if ( file.size() - at < 5 || file[at] != 'S' )
        return false;
    std::memcpy( &length, &file[at + 1], sizeof( length ) );
    at += 5;
    if ( length > file.size() - at )
        return false;
    at += length;
    return true;
}

} // namespace

TimeSpans::TimeSpans( std::span<const char> file )
    : m_file( file.begin(), file.end() )
    , m_stops( Replace( "LocalStop", 2 * Weeks, 1 ) )
{
    if ( !m_stops.empty() )
        m_starts = Replace( "LocalStart", -Weeks, -double( m_stops.size() ) );
}

std::vector<double> TimeSpans::Replace( std::string_view name, double first, double step )
{
    std::vector<double> out;
    for ( std::size_t at = 0; ( at = m_file.find( name, at ) ) != m_file.npos; )
    {
        at += name.size();
        const std::int64_t replacement =
            std::llround( ( first + step * double( out.size() ) ) * TicksPerSecond );
        std::int64_t ticks;
        if ( at < m_file.size() && m_file[at] == '"' )
        {
            // P: "LocalStop", "KTime", "Time", "",46186158000
            const std::size_t end = std::min( m_file.find_first_of( "\r\n", at ), m_file.size() );
            const std::size_t start = m_file.find_first_not_of( ' ', m_file.rfind( ',', end ) + 1 );
            if ( start <= at || start >= end ||
                 std::from_chars( &m_file[start], &m_file[end], ticks ).ec != std::errc() )
                continue;
            m_file.replace( start, end - start, std::to_string( replacement ) );
        }
        else
        {
            // Three more texts and a number.
            std::size_t value = at;
            if ( !SkipText( m_file, value ) || !SkipText( m_file, value ) || !SkipText( m_file, value ) ||
                 m_file.size() - value < 1 + sizeof( ticks ) || m_file[value] != 'L' )
                continue;
            std::memcpy( &ticks, &m_file[value + 1], sizeof( ticks ) );
            std::memcpy( &m_file[value + 1], &replacement, sizeof( replacement ) );
        }
        out.push_back( double( ticks ) / TicksPerSecond );
    }
    return out;
}

std::optional<TimeSpans::Span> TimeSpans::Find( double seconds ) const
{
    // A start or stop that the file leaves out is 0.
    const bool hasStart = seconds >= 3 * Weeks;
    const std::int64_t code = std::llround( seconds - ( hasStart ? 3 : 2 ) * Weeks );
    const std::int64_t count = std::int64_t( m_stops.size() );
    if ( code < 0 || count == 0 || code / count >= std::max<std::int64_t>( 1, std::ssize( m_starts ) ) )
        return std::nullopt;
    const double stop = m_stops[std::size_t( code % count )];
    if ( !hasStart )
        return Span{ 0, stop };
    const std::int64_t index = code / count;
    const double start = m_starts[std::size_t( index )];
    return Span{ Weeks + double( index * count ) + start, stop - start };
}

} // namespace Fbx
