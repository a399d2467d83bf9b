#include <vorl/graphics/MeshFile.h>

#include <cstring>
#include <stdexcept>

#include <OgreDataStream.h>
#include <OgreHardwareBufferManager.h>
#include <OgreMesh.h>
#include <OgreMeshManager.h>
#include <OgreMeshSerializer.h>
#include <OgreSubMesh.h>

#include <vorl/graphics/Mesh.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/resource/ResourcePlugin.h>

namespace Vorl
{

namespace
{

/// Takes the names of materials and skeletons out of the library's hands, which would look for them itself.
struct NameListener final : Ogre::MeshSerializerListener
{
    Vector<UtfString> materials;

    void processMaterialName( Ogre::Mesh*, Ogre::String* name ) override
    {
        materials.emplace_back( name->c_str() );
        *name = "BaseWhite"; // which it always has
    }

    void processSkeletonName( Ogre::Mesh*, Ogre::String* name ) override { name->clear(); }

    void processMeshCompleted( Ogre::Mesh* ) override {}
};

/// The library takes most files that are cut off for whole, and does not survive some.
void RequireWhole( std::string_view bytes )
{
    const std::string head =
        std::string( "\x00\x10", MeshKeyOffset ) + MeshKey + '\n' + std::string( "\x00\x30", 2 );
    std::uint32_t length; // of the chunk of the mesh, from its id on
    if ( !bytes.starts_with( head ) || bytes.size() < head.size() + sizeof( length ) )
        throw std::runtime_error( "it is no mesh file" );
    std::memcpy( &length, bytes.data() + head.size(), sizeof( length ) );
    if ( length != bytes.size() - head.size() + sizeof( std::uint16_t ) )
        throw std::runtime_error( "it is not as long as it says" );
}

void AddSubMesh( Mesh& mesh, const Ogre::SubMesh& source, UtfStringView material )
{
    const bool isShared = source.useSharedVertices;
    const Ogre::VertexData* const vertices = isShared ? source.parent->sharedVertexData : source.vertexData;
    if ( !vertices || source.operationType != Ogre::RenderOperation::OT_TRIANGLE_LIST )
        throw std::runtime_error( "a sub-mesh is no list of triangles" );
    Mesh::SubMesh& part = mesh.AddSubMesh();
    part.SetMaterialName( material );
    // The copies share the buffers.
    part.SetVertexData( std::unique_ptr<Ogre::VertexData>( vertices->clone( false ) ) );
    part.SetIndexData( std::unique_ptr<Ogre::IndexData>( source.indexData->clone( false ) ) );
    const auto& bones =
        isShared ? source.parent->sharedBlendIndexToBoneIndexMap : source.blendIndexToBoneIndexMap;
    part.blendIndexToBoneIndex.assign( bones.begin(), bones.end() );
}

class MeshPlugin final : public ResourcePluginOf<Mesh>
{
public:
    MeshPlugin()
        : ResourcePluginOf( { "mesh" } )
    {
    }

private:
    bool Prepare( Mesh& mesh, MemoryStream& file ) override
    {
        ReadMeshFile( file, mesh );
        return true;
    }

    void Unload( Mesh& mesh ) override { mesh.RemoveSubMeshes(); }
};

const bool s_filed = FileResourcePlugin<MeshPlugin>();

} // namespace

void ReadMeshFile( MemoryStream& file, Mesh& mesh )
{
    const std::size_t size = std::size_t( file.GetSize() );
    RequireWhole( { file.GetData(), size } );
    std::memcpy( file.GetData() + MeshKeyOffset, LibraryMeshKey, std::strlen( LibraryMeshKey ) );

    const OgreLock lock;
    if ( !Ogre::MeshManager::getSingletonPtr() || !Ogre::HardwareBufferManager::getSingletonPtr() )
        throw std::runtime_error( "the rendering library has not been started" );
    const auto source = std::make_shared<Ogre::Mesh>(
        Ogre::MeshManager::getSingletonPtr(), mesh.GetName().c_str(), 0, "General", true );
    source->load(); // only then it frees its parts
    NameListener names;
    Ogre::MeshSerializer serializer;
    serializer.setListener( &names );
    serializer.importMesh( std::make_shared<Ogre::MemoryDataStream>( file.GetData(), size ), source.get() );

    if ( !source->getBoneAssignments().empty() )
        source->_compileBoneAssignments();
    for ( std::size_t i = 0; i < source->getNumSubMeshes(); ++i )
    {
        Ogre::SubMesh& part = *source->getSubMesh( i );
        if ( !part.getBoneAssignments().empty() )
            part._compileBoneAssignments();
        AddSubMesh( mesh, part, names.materials[i] );
    }
    if ( const Ogre::AxisAlignedBox& box = source->getBounds(); box.isFinite() )
    {
        const Ogre::Vector3 &min = box.getMinimum(), &max = box.getMaximum();
        mesh.SetBounds( Math::Aabb::FromCorners( { min.x, min.y, min.z }, { max.x, max.y, max.z } ) );
    }
}

} // namespace Vorl
