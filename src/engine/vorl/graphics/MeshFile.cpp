#include <vorl/graphics/MeshFile.h>

#include <stdexcept>

#include <OgreDataStream.h>
#include <OgreHardwareBufferManager.h>
#include <OgreMesh.h>
#include <OgreMeshManager.h>
#include <OgreMeshSerializer.h>
#include <OgreSubMesh.h>

#include <vorl/graphics/Mesh.h>
#include <vorl/graphics/MeshFileCheck.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/resource/ResourcePlugin.h>

namespace Vorl
{

namespace
{

/// Takes the names of materials out of the library's hands, which would look for them itself.
struct NameListener final : Ogre::MeshSerializerListener
{
    Vector<UtfString> materials;

    void processMaterialName( Ogre::Mesh*, Ogre::String* name ) override
    {
        materials.emplace_back( name->c_str() );
        *name = "BaseWhite"; // which it always has
    }

    void processSkeletonName( Ogre::Mesh*, Ogre::String* ) override {}

    void processMeshCompleted( Ogre::Mesh* ) override {}
};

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
    std::string bytes = CheckMeshFile( { file.GetData(), std::size_t( file.GetSize() ) } );

    const OgreLock lock;
    if ( !Ogre::MeshManager::getSingletonPtr() || !Ogre::HardwareBufferManager::getSingletonPtr() )
        throw std::runtime_error( "the rendering library has not been started" );
    const auto source = std::make_shared<Ogre::Mesh>(
        Ogre::MeshManager::getSingletonPtr(), mesh.GetName().c_str(), 0, "General", true );
    source->load(); // only then it frees its parts
    NameListener names;
    Ogre::MeshSerializer serializer;
    serializer.setListener( &names );
    serializer.importMesh(
        std::make_shared<Ogre::MemoryDataStream>( bytes.data(), bytes.size() ), source.get() );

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
