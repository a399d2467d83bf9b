#include "Layers.h"

#include <algorithm>
#include <cstdint>

#include "Records.h"

namespace Fbx
{

namespace
{

/// How a file names a kind of values.
struct Layer
{
    std::string_view element, values, index;
    std::size_t size;
};

constexpr Layer Layers[] = {
    { "LayerElementNormal", "Normals", "NormalsIndex", 3 },
    { "LayerElementColor", "Colors", "ColorIndex", 4 },
    { "LayerElementUV", "UV", "UVIndex", 2 },
};

std::string_view ReadText( const Records& records, const Record& element, std::string_view name )
{
    std::string_view out;
    if ( const auto record = records.Find( element, name ) )
        records.GetValues( *record ).Read( out );
    return out;
}

/// For each corner of a geometry, the place of its values.
std::vector<std::int32_t> GetPlaces( const std::vector<std::int32_t>& corners, std::string_view mapping )
{
    std::vector<std::int32_t> out;
    out.reserve( corners.size() );
    std::int32_t polygon = 0;
    for ( const std::int32_t corner : corners )
    {
        // The last corner of a polygon is turned over.
        const std::int32_t point = corner < 0 ? -1 - corner : corner;
        out.push_back( mapping == "AllSame" ? 0 : mapping == "ByPolygon" ? polygon : point );
        polygon += corner < 0;
    }
    return out;
}

void SpreadLayer( Records& records, const Record& geometry, const Record& element, const Layer& layer )
{
    const std::string_view mapping = ReadText( records, element, "MappingInformationType" );
    const bool hasIndex = ReadText( records, element, "ReferenceInformationType" ) != "Direct";
    const bool isByPoint = mapping == "ByVertice" || mapping == "ByVertex";
    const auto corners = records.Find( geometry, "PolygonVertexIndex" ),
               values = records.Find( element, layer.values ), index = records.Find( element, layer.index ),
               reference = records.Find( element, "ReferenceInformationType" );
    if ( !( mapping == "AllSame" || mapping == "ByPolygon" || ( isByPoint && hasIndex ) ) || !corners ||
         !values || !reference || ( hasIndex && !index ) )
        return;

    std::vector<std::int32_t> places = GetPlaces( records.ReadArray<std::int32_t>( *corners ), mapping );
    if ( hasIndex )
    {
        const auto indices = records.ReadArray<std::int32_t>( *index );
        for ( std::int32_t& place : places )
            place = std::size_t( place ) < indices.size() ? indices[std::size_t( place )] : -1;
    }
    const std::vector<double> source = records.ReadArray<double>( *values );
    std::vector<double> spread( places.size() * layer.size );
    for ( std::size_t i = 0; i < places.size(); ++i )
        if ( const std::size_t first = std::size_t( places[i] ) * layer.size;
             places[i] >= 0 && first + layer.size <= source.size() )
            std::copy_n( &source[first], layer.size, &spread[i * layer.size] );
    records.Write( *values, spread );
    records.Write( *records.Find( element, "MappingInformationType" ), "ByPolygonVertex" );
    records.Write( *reference, "Direct" );
}

} // namespace

void SpreadLayers( std::string& file )
{
    Records records( file );
    for ( const Record& geometry : records.Open( "Objects" ) )
        if ( geometry.name == "Geometry" )
            for ( const Record& element : records.Open( geometry ) )
                for ( const Layer& layer : Layers )
                    if ( element.name == layer.element )
                        SpreadLayer( records, geometry, element, layer );
    records.Apply( file );
}

} // namespace Fbx
