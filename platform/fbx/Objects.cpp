#include "Objects.h"

#include <algorithm>

#include "Records.h"

namespace Fbx
{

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
    const Records records( file );
    const std::string before = std::string( kind ) + "::",
                      behind = std::string( "\0\1", 2 ) + std::string( kind );
    for ( const Record& object : records.Open( "Objects" ) )
    {
        std::int64_t id;
        std::string_view name;
        // Model: 42, "Model::rock", "Mesh" {
        Values values = records.GetValues( object );
        if ( object.name != kind || !values.Read( id ) || !values.Read( name ) )
            continue;
        if ( name.starts_with( before ) )
            name.remove_prefix( before.size() );
        else if ( name.ends_with( behind ) )
            name.remove_suffix( behind.size() );
        visit( id, &file[std::size_t( name.data() - file.data() )], name.size() );
    }
}

void VisitConnections( const std::string& file,
    const std::function<void( std::int64_t, std::int64_t, std::string_view )>& visit )
{
    const Records records( file );
    for ( const Record& connection : records.Open( "Connections" ) )
    {
        std::string_view kind, property;
        std::int64_t child, parent;
        // C: "OP",42,43, "Lcl Rotation"
        Values values = records.GetValues( connection );
        if ( !values.Read( kind ) || !values.Read( child ) || !values.Read( parent ) )
            continue;
        values.Read( property );
        visit( child, parent, property );
    }
}

} // namespace Fbx
