#include <vorl/graphics/MeshFileCheck.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>
#include <vector>

#include <OgreHardwareVertexBuffer.h>
#include <OgreMeshFileFormat.h>
#include <OgreRenderOperation.h>

#include <vorl/graphics/MeshFile.h>
#include <vorl/io/FileCursor.h>

namespace Vorl
{

namespace
{

constexpr std::uint64_t cChunkHeaderSize = 6;

/// Chunks of a mesh that the engine does not use.
constexpr std::uint64_t cUnused[] = { Ogre::M_MESH_SKELETON_LINK, Ogre::M_MESH_LOD_LEVEL,
    Ogre::M_SUBMESH_NAME_TABLE, Ogre::M_EDGE_LISTS, Ogre::M_POSES, Ogre::M_ANIMATIONS,
    Ogre::M_TABLE_EXTREMES };

void Require( bool condition, const char* fault )
{
    if ( !condition )
        throw std::runtime_error( fault );
}

struct Chunk
{
    std::uint64_t id;
    std::string_view whole;
    FileCursor content;
};

Chunk TakeChunk( FileCursor& file )
{
    FileCursor header = file;
    const std::uint64_t id = header.Little( 2 );
    const std::uint64_t size = header.Little( 4 );
    Require( size >= cChunkHeaderSize, "a chunk is shorter than its header" );
    const std::string_view whole = file.Take( size );
    return { id, whole, FileCursor( whole.substr( cChunkHeaderSize ) ) };
}

bool TakeFlag( FileCursor& file )
{
    const std::uint64_t value = file.Byte();
    Require( value <= 1, "a flag is neither 0 nor 1" );
    return value != 0;
}

float TakeFloat( FileCursor& file )
{
    const auto number = std::bit_cast<float>( std::uint32_t( file.Little( 4 ) ) );
    Require( std::isfinite( number ), "a number is infinite" );
    return number;
}

struct Element
{
    explicit Element( FileCursor file )
        : source( file.Little( 2 ) )
    {
        const std::uint64_t type = file.Little( 2 );
        const std::uint64_t semantic = file.Little( 2 );
        Require(
            type <= Ogre::VET_USHORT4_NORM && semantic >= Ogre::VES_POSITION && semantic <= Ogre::VES_COUNT,
            "a vertex element is of an unknown kind" );
        end = file.Little( 2 ) + Ogre::VertexElement::getTypeSize( Ogre::VertexElementType( type ) );
    }

    std::uint64_t source;
    std::uint64_t end;
};

/// Answers the number of vertices.
std::uint64_t CheckGeometry( FileCursor file )
{
    const std::uint64_t count = file.Little( 4 );
    std::vector<Element> elements;
    std::map<std::uint64_t, std::uint64_t> vertexSizes;
    while ( !file.IsAtEnd() )
    {
        Chunk chunk = TakeChunk( file );
        if ( chunk.id == Ogre::M_GEOMETRY_VERTEX_DECLARATION )
            while ( !chunk.content.IsAtEnd() )
                elements.emplace_back( TakeChunk( chunk.content ).content );
        else
        {
            Require( chunk.id == Ogre::M_GEOMETRY_VERTEX_BUFFER, "a chunk is of an unknown kind" );
            const std::uint64_t source = chunk.content.Little( 2 );
            const std::uint64_t size = chunk.content.Little( 2 );
            FileCursor vertices = TakeChunk( chunk.content ).content;
            vertices.Skip( count, size );
            Require( size > 0 && vertices.IsAtEnd(), "a vertex buffer has not the size that it says" );
            vertexSizes[source] = size;
        }
    }
    Require( count > 0 && !elements.empty(), "there are no vertices" );
    for ( const Element& element : elements )
        Require( vertexSizes.contains( element.source ) && element.end <= vertexSizes[element.source],
            "a vertex element has no place in a buffer" );
    return count;
}

void CheckBoneAssignment( FileCursor file, std::uint64_t vertexCount )
{
    Require( file.Little( 4 ) < vertexCount, "a bone holds a vertex that does not exist" );
    file.Skip( 2 );
    TakeFloat( file );
}

void CheckSubMesh( FileCursor file, std::uint64_t sharedVertexCount )
{
    file.SkipPast( '\n' ); // the material
    const bool isShared = TakeFlag( file );
    const std::uint64_t indexCount = file.Little( 4 );
    const unsigned indexSize = TakeFlag( file ) ? 4 : 2;
    FileCursor indices( file.Take( indexCount, indexSize ) );

    std::uint64_t vertexCount = isShared ? sharedVertexCount : 0;
    while ( !file.IsAtEnd() )
    {
        Chunk chunk = TakeChunk( file );
        if ( chunk.id == Ogre::M_GEOMETRY && !isShared )
            vertexCount = CheckGeometry( chunk.content );
        else if ( chunk.id == Ogre::M_SUBMESH_BONE_ASSIGNMENT )
            CheckBoneAssignment( chunk.content, vertexCount );
        else if ( chunk.id == Ogre::M_SUBMESH_OPERATION )
        {
            const std::uint64_t operation = chunk.content.Little( 2 );
            Require( operation >= Ogre::RenderOperation::OT_POINT_LIST &&
                         operation <= Ogre::RenderOperation::OT_TRIANGLE_FAN,
                "a sub-mesh is of an unknown kind" );
        }
        else if ( chunk.id == Ogre::M_SUBMESH_TEXTURE_ALIAS )
        {
            chunk.content.SkipPast( '\n' );
            chunk.content.SkipPast( '\n' );
        }
        else
            Require( false, "a chunk is of an unknown kind" );
    }
    Require( vertexCount > 0, "a sub-mesh has no vertices" );
    while ( !indices.IsAtEnd() )
        Require(
            indices.Little( indexSize ) < vertexCount, "an index leads to a vertex that does not exist" );
}

void CheckBounds( FileCursor file )
{
    float corners[6];
    for ( float& coordinate : corners )
        coordinate = TakeFloat( file );
    for ( int axis = 0; axis < 3; ++axis )
        Require( corners[axis] <= corners[axis + 3], "its box ends before it begins" );
    TakeFloat( file ); // the radius
}

} // namespace

std::string CheckMeshFile( std::string_view bytes )
{
    const std::string head = std::string( "\x00\x10", MeshKeyOffset ) + MeshKey + '\n';
    Require( bytes.starts_with( head ), "it is no mesh file" );
    FileCursor file( bytes.substr( head.size() ) );
    Chunk mesh = TakeChunk( file );
    Require( mesh.id == Ogre::M_MESH, "it is no mesh file" );
    Require( file.IsAtEnd(), "it is not as long as it says" );

    std::string checked( mesh.whole.substr( 0, cChunkHeaderSize + 1 ) );
    TakeFlag( mesh.content ); // whether it has bones
    std::uint64_t sharedVertexCount = 0;
    bool hasParts = false;
    while ( !mesh.content.IsAtEnd() )
    {
        const Chunk chunk = TakeChunk( mesh.content );
        if ( chunk.id == Ogre::M_GEOMETRY )
            sharedVertexCount = CheckGeometry( chunk.content );
        else if ( chunk.id == Ogre::M_SUBMESH )
        {
            CheckSubMesh( chunk.content, sharedVertexCount );
            hasParts = true;
        }
        else if ( chunk.id == Ogre::M_MESH_BONE_ASSIGNMENT )
            CheckBoneAssignment( chunk.content, sharedVertexCount );
        else if ( chunk.id == Ogre::M_MESH_BOUNDS )
            CheckBounds( chunk.content );
        else
        {
            Require( std::ranges::count( cUnused, chunk.id ) > 0, "a chunk is of an unknown kind" );
            continue;
        }
        checked += chunk.whole;
    }
    Require( hasParts, "it has no sub-meshes" );
    for ( unsigned byte = 0; byte < 4; ++byte ) // the length of the whole
        checked[2 + byte] = char( checked.size() >> 8 * byte );
    return std::string( "\x00\x10", MeshKeyOffset ) + LibraryMeshKey + '\n' + checked;
}

} // namespace Vorl
