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

/// Sets all times of this name and answers what they were, in seconds.
std::vector<double> Replace( std::string& file, std::string_view name, double first, double step )
{
    std::vector<double> out;
    for ( std::size_t at = 0; ( at = file.find( name, at ) ) != file.npos; )
    {
        at += name.size();
        const std::int64_t replacement =
            std::llround( ( first + step * double( out.size() ) ) * TicksPerSecond );
        std::int64_t ticks;
        if ( at < file.size() && file[at] == '"' )
        {
            // P: "LocalStop", "KTime", "Time", "",46186158000
            const std::size_t end = std::min( file.find_first_of( "\r\n", at ), file.size() );
            const std::size_t start = file.find_first_not_of( ' ', file.rfind( ',', end ) + 1 );
            if ( start <= at || start >= end ||
                 std::from_chars( &file[start], &file[end], ticks ).ec != std::errc() )
                continue;
            file.replace( start, end - start, std::to_string( replacement ) );
        }
        else
        {
            // Three more texts and a number.
            std::size_t value = at;
            if ( !SkipText( file, value ) || !SkipText( file, value ) || !SkipText( file, value ) ||
                 file.size() - value < 1 + sizeof( ticks ) || file[value] != 'L' )
                continue;
            std::memcpy( &ticks, &file[value + 1], sizeof( ticks ) );
            std::memcpy( &file[value + 1], &replacement, sizeof( replacement ) );
        }
        out.push_back( double( ticks ) / TicksPerSecond );
    }
    return out;
}

} // namespace

TimeSpans::TimeSpans( std::string& file )
    : m_stops( Replace( file, "LocalStop", 2 * Weeks, 1 ) )
{
    if ( !m_stops.empty() )
        m_starts = Replace( file, "LocalStart", -Weeks, -double( m_stops.size() ) );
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
