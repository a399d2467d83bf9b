#include <vorl/graphics/ErrorMesh.h>

#include <OgreHardwareBufferManager.h>
#include <OgreVertexIndexData.h>

#include <vorl/graphics/Mesh.h>
#include <vorl/math/Vector2.h>
#include <vorl/resource/ResourceManager.h>

namespace Vorl
{

namespace
{

constexpr float cHalfSide = 0.5f;

struct Vertex
{
    Math::Vector3 position;
    Math::Vector3 normal;
    Math::Vector2 uv;
};

void AddCube( Mesh::SubMesh& part, Ogre::HardwareBufferManagerBase& buffers )
{
    constexpr Math::Vector3 cAxes[] = { { 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 } };
    Vector<Vertex> vertices;
    Vector<std::uint16_t> indices;
    for ( int axis = 0; axis < 3; ++axis )
        for ( const float side : { 1.0f, -1.0f } )
        {
            for ( const int corner : { 0, 1, 2, 0, 2, 3 } )
                indices.push_back( std::uint16_t( vertices.size() + corner ) );
            const Math::Vector3 normal = cAxes[axis] * side, right = cAxes[( axis + 1 ) % 3],
                                up = Cross( normal, right );
            for ( const Math::Vector2 uv : { Math::Vector2( 0, 1 ), { 1, 1 }, { 1, 0 }, { 0, 0 } } )
                vertices.push_back(
                    { ( normal + right * ( 2 * uv.x - 1 ) + up * ( 1 - 2 * uv.y ) ) * cHalfSide, normal,
                        uv } );
        }

    auto vertexData = std::make_unique<Ogre::VertexData>();
    Ogre::VertexDeclaration& layout = *vertexData->vertexDeclaration;
    layout.addElement( 0, offsetof( Vertex, position ), Ogre::VET_FLOAT3, Ogre::VES_POSITION );
    layout.addElement( 0, offsetof( Vertex, normal ), Ogre::VET_FLOAT3, Ogre::VES_NORMAL );
    layout.addElement( 0, offsetof( Vertex, uv ), Ogre::VET_FLOAT2, Ogre::VES_TEXTURE_COORDINATES );
    const auto vertexBuffer =
        buffers.createVertexBuffer( sizeof( Vertex ), vertices.size(), Ogre::HardwareBuffer::HBU_STATIC );
    vertexBuffer->writeData( 0, vertexBuffer->getSizeInBytes(), vertices.data() );
    vertexData->vertexBufferBinding->setBinding( 0, vertexBuffer );
    vertexData->vertexCount = vertices.size();
    part.SetVertexData( std::move( vertexData ) );

    auto indexData = std::make_unique<Ogre::IndexData>();
    indexData->indexBuffer = buffers.createIndexBuffer(
        Ogre::HardwareIndexBuffer::IT_16BIT, indices.size(), Ogre::HardwareBuffer::HBU_STATIC );
    indexData->indexBuffer->writeData( 0, indexData->indexBuffer->getSizeInBytes(), indices.data() );
    indexData->indexCount = indices.size();
    part.SetIndexData( std::move( indexData ) );
}

} // namespace

SharedPtr<Mesh> LoadErrorMesh()
{
    const SharedPtr<Resource> file =
        ResourceManager::Instance()->LoadResource( cErrorMeshName, GetTypeHash<Mesh>(), true );
    if ( file && file->IsLoaded() )
        return std::static_pointer_cast<Mesh>( file );

    // It goes with its last user, and so before the buffer manager.
    static std::weak_ptr<Mesh> s_cube;
    const OgreLock lock;
    SharedPtr<Mesh> cube = s_cube.lock();
    if ( cube )
        return cube;
    s_cube = cube = Mesh::Create( cErrorMeshName );
    cube->SetBounds( { {}, Math::Vector3( cHalfSide ) } );
    if ( Ogre::HardwareBufferManagerBase* const buffers = Ogre::HardwareBufferManager::getSingletonPtr() )
        AddCube( cube->AddSubMesh(), *buffers );
    return cube;
}

} // namespace Vorl
