#include "Meshes.h"

#include <algorithm>
#include <array>
#include <functional>
#include <span>

#include <assimp/config.h>
#include <assimp/postprocess.h>

#include "MaterialNames.h"
#include "Polygons.h"
#include "Weld.h"

namespace Fbx
{

namespace
{

std::vector<std::array<Influence, 4>> GetInfluences( const aiMesh& source, const NodeNames& nodes )
{
    if ( source.mNumBones == 0 )
        return {};
    std::vector<std::array<Influence, 4>> out( source.mNumVertices );
    for ( const aiBone* bone : std::span( source.mBones, source.mNumBones ) )
    {
        const std::uint32_t node = nodes.Find( bone->mName );
        for ( const aiVertexWeight& weight : std::span( bone->mWeights, bone->mNumWeights ) )
        {
            if ( weight.mVertexId >= source.mNumVertices )
                ThrowDamaged( "a bone moves a vertex that is missing" );
            // Kept in order: what falls off the end is the weakest.
            Influence next{ node, weight.mWeight };
            for ( Influence& influence : out[weight.mVertexId] )
                if ( next.weight > influence.weight )
                    std::swap( next, influence );
        }
    }
    for ( std::array<Influence, 4>& influences : out )
    {
        float sum = 0;
        for ( const Influence& influence : influences )
            sum += influence.weight;
        CheckNumbers( &sum, 1 );
        for ( Influence& influence : influences )
            influence.weight = sum > 0 ? influence.weight / sum : 0;
    }
    return out;
}

/// Lists the values of an attribute for welding.
template<class T>
void AddValues(
    std::vector<CornerValues>& values, const T* data, const aiMesh& source, std::size_t size = sizeof( T ) )
{
    if ( !data )
        return;
    CheckNumbers( data, source.mNumVertices );
    values.push_back( { data, size, sizeof( T ) } );
}

template<class Out>
std::vector<Out> Gather( const std::vector<std::uint32_t>& corners, const auto* source, auto&& convert )
{
    std::vector<Out> out;
    if ( source )
    {
        out.reserve( corners.size() );
        for ( std::uint32_t corner : corners )
            out.push_back( convert( source[corner] ) );
    }
    return out;
}

/// Leaves out the vertices that no triangle uses: those of points and lines, and where an outline touches itself.
void DropIdleVertices( std::vector<std::uint32_t>& corners, std::vector<std::uint32_t>& indices )
{
    constexpr std::uint32_t Idle = ~0u;
    std::vector<std::uint32_t> places( corners.size(), Idle );
    for ( std::uint32_t index : indices )
        places[index] = 0;
    std::uint32_t count = 0;
    for ( std::size_t i = 0; i < corners.size(); ++i )
        if ( places[i] != Idle )
        {
            corners[count] = corners[i];
            places[i] = count++;
        }
    corners.resize( count );
    for ( std::uint32_t& index : indices )
        index = places[index];
}

/// The triangles are three corners each.
Mesh ConvertMesh( const aiMesh& source, std::vector<std::uint32_t> triangles, const NodeNames& nodes )
{
    Mesh out;
    out.indices = std::move( triangles );
    const std::vector<std::array<Influence, 4>> influences = GetInfluences( source, nodes );
    std::vector<CornerValues> values;
    AddValues( values, source.mVertices, source );
    AddValues( values, source.mNormals, source );
    AddValues( values, source.mTangents, source );
    AddValues( values, source.mBitangents, source );
    AddValues( values, source.mColors[0], source );
    for ( const aiVector3D* uvs : source.mTextureCoords )
        AddValues( values, uvs, source, sizeof( Vector2 ) );
    if ( !influences.empty() )
        values.push_back( { influences.data(), sizeof( influences[0] ), sizeof( influences[0] ) } );
    auto [corners, vertices] = Weld( source.mNumVertices, values );

    for ( std::uint32_t& index : out.indices )
        index = vertices[index];
    DropIdleVertices( corners, out.indices );

    out.positions = Gather<Vector3>( corners, source.mVertices, ToVector );
    out.normals = Gather<Vector3>( corners, source.mNormals, ToVector );
    out.colours = Gather<Vector4>( corners, source.mColors[0],
        []( const aiColor4D& c ) {
            return Vector4{ c.r, c.g, c.b, c.a };
        } );
    for ( const aiVector3D* uvs : source.mTextureCoords )
        if ( uvs )
            out.uvs.push_back( Gather<Vector2>( corners, uvs,
                []( const aiVector3D& uv ) {
                    return Vector2{ uv.x, uv.y };
                } ) );
    if ( source.HasTangentsAndBitangents() )
    {
        out.tangents.reserve( corners.size() );
        for ( std::uint32_t corner : corners )
        {
            const aiVector3D& t = source.mTangents[corner];
            const float side = ( source.mNormals[corner] ^ t ) * source.mBitangents[corner];
            out.tangents.push_back( { t.x, t.y, t.z, side < 0 ? -1.0f : 1.0f } );
        }
    }
    if ( !influences.empty() )
        out.influences = Gather<std::array<Influence, 4>>( corners, influences.data(), std::identity() );
    for ( const aiBone* bone : std::span( source.mBones, source.mNumBones ) )
        out.bindings.push_back( { nodes.Find( bone->mName ), ToMatrix( bone->mOffsetMatrix ) } );
    return out;
}

/// Does something with each mesh, and tells which one it was that is unusable.
void VisitMeshes( const aiScene& scene, const std::function<void( aiMesh&, std::size_t )>& visit )
{
    for ( std::size_t i = 0; i < scene.mNumMeshes; ++i )
        try
        {
            visit( *scene.mMeshes[i], i );
        }
        catch ( const std::runtime_error& error )
        {
            throw std::runtime_error( "its mesh \"" + ToName( View( scene.mMeshes[i]->mName ) ) +
                                      "\" is unusable: " + error.what() );
        }
}

} // namespace

std::vector<Mesh> ReadMeshes( Assimp::Importer& importer, const NodeNames& nodes )
{
    const aiScene& scene = *importer.GetScene();
    std::vector<std::vector<std::uint32_t>> triangles( scene.mNumMeshes );
    bool lacksNormals = false;
    VisitMeshes( scene,
        [&]( aiMesh& mesh, std::size_t i )
        {
            triangles[i] = CutPolygons( mesh );
            if ( mesh.HasNormals() )
                return;
            lacksNormals = true;
            PrepareForNormals( mesh );
        } );
    if ( lacksNormals && !importer.ApplyPostProcessing( aiProcess_GenSmoothNormals ) )
        throw std::runtime_error( "it lacks normals, and none can be made" );

    std::vector<Mesh> out;
    VisitMeshes( scene,
        [&]( const aiMesh& mesh, std::size_t i )
        {
            out.push_back( ConvertMesh( mesh, std::move( triangles[i] ), nodes ) );
            const aiString material = scene.mMaterials[mesh.mMaterialIndex]->GetName();
            out[i].material = ToMaterialName( View( material ) );
        } );
    return out;
}

} // namespace Fbx
