#include "FbxScene.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Samples
{

namespace
{

constexpr double TicksOfSecond = 46186158000.0;

Matrix Multiply( const Matrix& a, const Matrix& b )
{
    Matrix out{};
    for ( int column = 0; column < 4; ++column )
        for ( int row = 0; row < 4; ++row )
            for ( int k = 0; k < 4; ++k )
                out[column * 4 + row] += a[k * 4 + row] * b[column * 4 + k];
    return out;
}

Matrix LocalTransform( const FbxScene::Placement& placement )
{
    Vector c, s;
    for ( int i = 0; i < 3; ++i )
    {
        c[i] = std::cos( placement.rotation[i] * std::numbers::pi / 180 );
        s[i] = std::sin( placement.rotation[i] * std::numbers::pi / 180 );
    }
    const Vector& scale = placement.scaling;
    const Vector& t = placement.translation;
    return { c[1] * c[2] * scale[0], c[1] * s[2] * scale[0], -s[1] * scale[0], 0,
        ( s[0] * s[1] * c[2] - c[0] * s[2] ) * scale[1], ( s[0] * s[1] * s[2] + c[0] * c[2] ) * scale[1],
        s[0] * c[1] * scale[1], 0, ( c[0] * s[1] * c[2] + s[0] * s[2] ) * scale[2],
        ( c[0] * s[1] * s[2] - s[0] * c[2] ) * scale[2], c[0] * c[1] * scale[2], 0, t[0], t[1], t[2], 1 };
}

/// The inverse of a transform without projection.
Matrix Invert( const Matrix& m )
{
    const auto cofactor = [&]( int a, int b, int c, int d ) { return m[a] * m[b] - m[c] * m[d]; };
    Matrix out{ cofactor( 5, 10, 6, 9 ), cofactor( 2, 9, 1, 10 ), cofactor( 1, 6, 2, 5 ), 0,
        cofactor( 6, 8, 4, 10 ), cofactor( 0, 10, 2, 8 ), cofactor( 2, 4, 0, 6 ), 0, cofactor( 4, 9, 5, 8 ),
        cofactor( 1, 8, 0, 9 ), cofactor( 0, 5, 1, 4 ), 0, 0, 0, 0, 1 };
    const double determinant = m[0] * out[0] + m[4] * out[1] + m[8] * out[2];
    for ( int i = 0; i < 12; ++i )
        out[i] /= determinant;
    for ( int row = 0; row < 3; ++row )
        out[12 + row] = -( out[row] * m[12] + out[4 + row] * m[13] + out[8 + row] * m[14] );
    return out;
}

FbxRecord Property( const std::string& name, const std::string& type, std::vector<FbxRecord::Value> values,
    const std::string& flags = "" )
{
    FbxRecord out{ "P", { name, type, std::string(), flags } };
    out.values.insert( out.values.end(), values.begin(), values.end() );
    return out;
}

FbxRecord VectorProperty( const std::string& name, const Vector& v )
{
    const bool animated = name.starts_with( "Lcl" );
    return Property( name, animated ? name : "Vector3D", { v[0], v[1], v[2] }, animated ? "A" : "" );
}

/// A layer of a geometry: DATA for each corner or polygon.
FbxRecord LayerElement( const std::string& type, int index, const std::string& name,
    const std::string& mapping, const std::string& reference, const std::string& dataName,
    FbxRecord::Value data )
{
    return { "LayerElement" + type, { int32_t( index ) },
        { { "Version", { 101 } }, { "Name", { name } }, { "MappingInformationType", { mapping } },
            { "ReferenceInformationType", { reference } }, { dataName, { std::move( data ) } } } };
}

} // namespace

FbxRecord& FbxScene::AddObject( const std::string& record, Id& id, const std::string& name,
    const std::string& type, const std::string& subtype )
{
    id = ++m_lastId;
    return m_objects.emplace_back( FbxRecord{ record, { id, FbxRecord::Name{ name, type }, subtype } } );
}

void FbxScene::Connect( Id child, Id parent, const std::string& property )
{
    FbxRecord connection{ "C", { std::string( property.empty() ? "OO" : "OP" ), child, parent } };
    if ( !property.empty() )
        connection.values.push_back( property );
    m_connections.push_back( std::move( connection ) );
}

void FbxScene::Attach( Id child, Id parent )
{
    Connect( child, parent );
}

Matrix FbxScene::GlobalTransform( Id node ) const
{
    const NodeEntry& entry = m_nodes.at( node );
    const Matrix local = LocalTransform( entry.placement );
    return entry.parent == 0 ? local : Multiply( GlobalTransform( entry.parent ), local );
}

FbxScene::Id FbxScene::AddNode(
    const std::string& name, Id parent, const Placement& placement, const std::string& kind )
{
    Id id;
    FbxRecord& node = AddObject( "Model", id, name, "Model", kind );
    node.Add( { "Version", { 232 } } );
    FbxRecord& properties = node.Add( { "Properties70" } );
    properties.Add( VectorProperty( "Lcl Translation", placement.translation ) );
    properties.Add( VectorProperty( "Lcl Rotation", placement.rotation ) );
    properties.Add( VectorProperty( "Lcl Scaling", placement.scaling ) );
    // Pivots and the like count only in nodes that say so.
    if ( !placement.more.empty() )
        properties.Add( Property( "RotationActive", "bool", { 1 } ) );
    for ( const auto& [name, value] : placement.more )
        properties.Add( VectorProperty( name, value ) );
    if ( placement.inheritType != 0 )
        properties.Add( Property( "InheritType", "enum", { placement.inheritType } ) );
    node.Add( { "Culling", { std::string( "CullingOff" ) } } );
    Connect( id, parent );
    m_nodes[id] = { parent, placement };

    if ( kind != "Mesh" )
    {
        Id attribute;
        AddObject( "NodeAttribute", attribute, name, "NodeAttribute", kind )
            .Add( { "TypeFlags", { std::string( kind == "LimbNode" ? "Skeleton" : kind ) } } );
        Connect( attribute, id );
    }
    return id;
}

FbxScene::Id FbxScene::AddGeometry( Id node, const Geometry& geometry )
{
    Id id;
    FbxRecord& record = AddObject( "Geometry", id, geometry.name, "Geometry", "Mesh" );
    record.Add( { "GeometryVersion", { 124 } } );
    record.Add( { "Vertices", { geometry.positions } } );
    record.Add( { "PolygonVertexIndex", { geometry.corners } } );

    std::vector<FbxRecord> layers( std::max<size_t>( 1, geometry.uvs.size() ) );
    const auto makeElement = [&]( const std::string& type, int index, const std::string& name,
                                 const std::string& dataName, const std::string& indexName,
                                 const std::vector<double>& data )
    {
        const bool isDirect = geometry.index.empty();
        FbxRecord out = LayerElement(
            type, index, name, geometry.mapping, isDirect ? "Direct" : "IndexToDirect", dataName, data );
        if ( !isDirect )
            out.Add( { indexName, { geometry.index } } );
        return out;
    };
    const auto add = [&]( int layer, const std::string& type, FbxRecord element )
    {
        record.Add( std::move( element ) );
        layers[layer].Add(
            { "LayerElement", {}, { { "Type", { "LayerElement" + type } }, { "TypedIndex", { layer } } } } );
    };
    if ( !geometry.normals.empty() )
        add( 0, "Normal", makeElement( "Normal", 0, "", "Normals", "NormalsIndex", geometry.normals ) );
    if ( !geometry.colours.empty() )
        add( 0, "Color", makeElement( "Color", 0, "", "Colors", "ColorIndex", geometry.colours ) );
    for ( size_t i = 0; i < geometry.uvs.size(); ++i )
        add( int( i ), "UV",
            makeElement( "UV", int( i ), geometry.uvs[i].first, "UV", "UVIndex", geometry.uvs[i].second ) );
    const bool same = geometry.materials.empty();
    add( 0, "Material",
        LayerElement( "Material", 0, "", same ? "AllSame" : "ByPolygon", "IndexToDirect", "Materials",
            same ? std::vector<int32_t>{ 0 } : geometry.materials ) );
    for ( size_t i = 0; i < layers.size(); ++i )
    {
        layers[i].name = "Layer";
        layers[i].values = { int32_t( i ) };
        layers[i].children.insert( layers[i].children.begin(), { "Version", { 100 } } );
        record.Add( layers[i] );
    }
    Connect( id, node );
    return id;
}

FbxScene::Id FbxScene::AddMaterial(
    Id node, const std::string& name, const std::string& picture, const std::string& shadingModel )
{
    Id id;
    FbxRecord& material = AddObject( "Material", id, name, "Material", "" );
    material.Add( { "Version", { 102 } } );
    material.Add( { "ShadingModel", { shadingModel } } );
    material.Add( { "MultiLayer", { 0 } } );
    material.Add( { "Properties70", {}, { Property( "DiffuseColor", "Color", { 0.8, 0.8, 0.8 }, "A" ) } } );
    Connect( id, node );
    if ( !picture.empty() )
    {
        Id texture;
        FbxRecord& record = AddObject( "Texture", texture, picture, "Texture", "" );
        record.Add( { "Type", { std::string( "TextureVideoClip" ) } } );
        record.Add( { "Version", { 202 } } );
        record.Add( { "FileName", { picture } } );
        record.Add( { "RelativeFilename", { picture } } );
        Connect( texture, id, "DiffuseColor" );
    }
    return id;
}

void FbxScene::AddSoundTrack( const std::string& name )
{
    Id id;
    AddObject( "Audio", id, name, "Audio", "" )
        .Add( { "Properties70", {}, { Property( "Channels", "UByte", { uint8_t( 2 ) } ) } } );
}

void FbxScene::AddSkin( Id geometry, Id meshNode, const std::vector<Cluster>& clusters )
{
    Id skin;
    AddObject( "Deformer", skin, "", "Deformer", "Skin" ).Add( { "Version", { 101 } } );
    Connect( skin, geometry );
    const Matrix mesh = GlobalTransform( meshNode );
    for ( const Cluster& cluster : clusters )
    {
        const Matrix bone = GlobalTransform( cluster.bone );
        const Matrix offset = Multiply( Invert( bone ), mesh );
        Id id;
        FbxRecord& record = AddObject( "Deformer", id, "", "SubDeformer", "Cluster" );
        record.Add( { "Version", { 100 } } );
        record.Add( { "Indexes", { cluster.positions } } );
        record.Add( { "Weights", { cluster.weights } } );
        record.Add( { "Transform", { std::vector<double>( offset.begin(), offset.end() ) } } );
        record.Add( { "TransformLink", { std::vector<double>( bone.begin(), bone.end() ) } } );
        Connect( id, skin );
        Connect( cluster.bone, id );
    }
}

void FbxScene::AddAnimation(
    const std::string& name, const std::vector<Track>& tracks, double start, double stop )
{
    double end = stop;
    for ( const Track& track : tracks )
        if ( stop == 0 )
            end = std::max( end, track.seconds.back() );
    Id stack, layer;
    FbxRecord& stackRecord = AddObject( "AnimationStack", stack, name, "AnimStack", "" );
    FbxRecord& properties = stackRecord.Add( { "Properties70" } );
    const auto addTime = [&]( const std::string& property, double seconds ) {
        properties.Add(
            Property( property, "KTime", { int64_t( std::llround( seconds * TicksOfSecond ) ) } ) );
    };
    if ( start != 0 )
        addTime( "LocalStart", start );
    addTime( "LocalStop", end );
    addTime( "ReferenceStop", end );
    AddObject( "AnimationLayer", layer, name, "AnimLayer", "" )
        .Add( { "Properties70", {}, { Property( "Weight", "Number", { 100.0 }, "A" ) } } );
    Connect( layer, stack );

    for ( const Track& track : tracks )
    {
        const Vector& first = track.values.front();
        Id node;
        FbxRecord& record =
            AddObject( "AnimationCurveNode", node, std::string( 1, track.property[4] ), "AnimCurveNode", "" );
        FbxRecord& properties = record.Add( { "Properties70" } );
        for ( int axis = 0; axis < 3; ++axis )
            properties.Add( Property( std::string( "d|" ) + "XYZ"[axis], "Number", { first[axis] }, "A" ) );
        Connect( node, layer );
        Connect( node, track.node, track.property );

        std::vector<int64_t> times;
        for ( double seconds : track.seconds )
            times.push_back( std::llround( seconds * TicksOfSecond ) );
        for ( int axis = 0; axis < 3; ++axis )
        {
            std::vector<float> values;
            for ( const Vector& value : track.values )
                values.push_back( float( value[axis] ) );
            Id curve;
            FbxRecord& curveRecord = AddObject( "AnimationCurve", curve, "", "AnimCurve", "" );
            curveRecord.Add( { "Default", { first[axis] } } );
            curveRecord.Add( { "KeyVer", { 4008 } } );
            curveRecord.Add( { "KeyTime", { times } } );
            curveRecord.Add( { "KeyValueFloat", { values } } );
            std::vector<float> numbers;
            for ( size_t i = 0; i < track.flags.size(); ++i )
                numbers.insert( numbers.end(), track.numbers.begin(), track.numbers.end() );
            curveRecord.Add( { "KeyAttrFlags", { track.flags } } );
            curveRecord.Add( { "KeyAttrDataFloat", { numbers } } );
            // How many keys in a row share each set of them.
            const std::vector<int32_t> counts(
                track.flags.size(), int32_t( times.size() / track.flags.size() ) );
            curveRecord.Add( { "KeyAttrRefCount", { counts } } );
            Connect( curve, node, std::string( "d|" ) + "XYZ"[axis] );
        }
    }
}

std::string FbxScene::Write( FbxForm form ) const
{
    std::vector<FbxRecord> file;
    FbxRecord header{ "FBXHeaderExtension", {},
        { { "FBXHeaderVersion", { 1003 } }, { "FBXVersion", { 7400 } },
            { "Creator", { std::string( "make_samples" ) } } } };
    file.push_back( std::move( header ) );
    if ( form == FbxForm::Binary )
    {
        // Readers check the file id against the time of creation: these belong together.
        file.push_back( { "FileId",
            { FbxRecord::Bytes{ "\x28\xb3\x2a\xeb\xb6\x24\xcc\xc2\xbf\xc8\xb0\x2a\xa9\x2b\xfc\xf1" } } } );
        file.push_back( { "CreationTime", { std::string( "1970-01-01 10:00:00:000" ) } } );
        file.push_back( { "Creator", { std::string( "make_samples" ) } } );
    }

    // With z up the scene looks along y, otherwise along z.
    const int front = upAxis == 2 ? 1 : 2;
    const int side = 3 - upAxis - front;
    FbxRecord properties{ "Properties70" };
    const std::pair<const char*, int> axes[] = { { "UpAxis", upAxis }, { "UpAxisSign", 1 },
        { "FrontAxis", front }, { "FrontAxisSign", upAxis == 2 ? -1 : 1 }, { "CoordAxis", side },
        { "CoordAxisSign", 1 } };
    for ( const auto& [name, value] : axes )
        properties.Add( Property( name, "int", { value } ) );
    properties.Add( Property( "UnitScaleFactor", "double", { unit } ) );
    file.push_back( { "GlobalSettings", {}, { { "Version", { 1000 } }, properties } } );
    file.push_back( { "Documents", {},
        { { "Count", { 1 } }, { "Document", { int64_t( 999 ), std::string(), std::string( "Scene" ) },
                                  { { "RootNode", { int64_t( 0 ) } } } } } } );
    file.push_back( { "References" } );

    std::map<std::string, int32_t> counts{ { "GlobalSettings", 1 } };
    for ( const FbxRecord& object : m_objects )
        ++counts[object.name];
    FbxRecord definitions{
        "Definitions", {}, { { "Version", { 100 } }, { "Count", { int32_t( m_objects.size() + 1 ) } } } };
    for ( const auto& [type, count] : counts )
        definitions.Add( { "ObjectType", { type }, { { "Count", { count } } } } );
    file.push_back( std::move( definitions ) );
    file.push_back( { "Objects", {}, m_objects } );
    file.push_back( { "Connections", {}, m_connections } );
    return WriteFbx( file, form );
}

} // namespace Samples
