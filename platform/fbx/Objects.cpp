#include "Objects.h"

#include <algorithm>
#include <charconv>
#include <cstring>

namespace Fbx
{

namespace
{

bool IsText( std::string_view file )
{
    return !file.starts_with( "Kaydara FBX Binary" );
}

/// Reads a value and steps behind it; fails at the end of the file.
template<class T>
bool Read( std::string_view file, std::size_t& at, T& value )
{
    if ( file.size() - at < sizeof( value ) )
        return false;
    std::memcpy( &value, &file[at], sizeof( value ) );
    at += sizeof( value );
    return true;
}

bool Skip( std::string_view file, std::size_t& at, std::string_view text )
{
    if ( !file.substr( at ).starts_with( text ) )
        return false;
    at += text.size();
    return true;
}

bool SkipComma( std::string_view file, std::size_t& at )
{
    if ( !Skip( file, at, "," ) )
        return false;
    while ( Skip( file, at, " " ) )
        ;
    return true;
}

bool ReadText( std::string_view file, std::size_t& at, std::int64_t& value )
{
    const auto result = std::from_chars( file.data() + at, file.data() + file.size(), value );
    at = std::size_t( result.ptr - file.data() );
    return result.ec == std::errc();
}

} // namespace

std::string ToName( std::string_view text )
{
    constexpr std::string_view Quote = "&quot;";
    std::string out( text );
    for ( std::size_t i = 0; ( i = out.find( Quote, i ) ) != out.npos; ++i )
        out.replace( i, Quote.size(), 1, '"' );
    std::ranges::replace_if(
        out, []( unsigned char c ) { return c < ' '; }, ' ' );
    return out;
}

void VisitObjects( std::string& file, std::string_view kind,
    const std::function<void( std::int64_t, char*, std::size_t )>& visit )
{
    const bool isText = IsText( file );
    const std::string name( kind );
    const std::string start = isText ? name + ": " : char( name.size() ) + name + 'L';
    const std::string end = isText ? "\"" : std::string( "\0\1", 2 ) + name;
    for ( std::size_t at = 0; ( at = file.find( start, at ) ) != file.npos; )
    {
        at += start.size();
        std::size_t next = at;
        std::int64_t id;
        std::uint32_t length = 0;
        // Model: 42, "Model::rock", "Mesh" {
        const bool isObject =
            isText ? ReadText( file, next, id ) && SkipComma( file, next ) &&
                         Skip( file, next, '"' + name + "::" )
                   : Read( file, next, id ) && Skip( file, next, "S" ) && Read( file, next, length );
        const std::size_t stop = isObject ? file.find( end, next ) : file.npos;
        if ( stop == file.npos || ( !isText && stop + end.size() != next + length ) )
            continue;
        visit( id, &file[next], stop - next );
        at = stop;
    }
}

void VisitConnections(
    const std::string& file, const std::function<void( std::int64_t, std::int64_t )>& visit )
{
    const bool isText = IsText( file );
    const std::string_view start =
        isText ? std::string_view( "C: \"OO\"" ) : std::string_view( "\1CS\2\0\0\0OOL", 10 );
    for ( std::size_t at = 0; ( at = file.find( start, at ) ) != file.npos; )
    {
        at += start.size();
        std::size_t next = at;
        std::int64_t child, parent;
        // C: "OO",42,0
        if ( isText ? SkipComma( file, next ) && ReadText( file, next, child ) && SkipComma( file, next ) &&
                          ReadText( file, next, parent )
                    : Read( file, next, child ) && Skip( file, next, "L" ) && Read( file, next, parent ) )
            visit( child, parent );
    }
}

} // namespace Fbx
