#include "ConvertedModel.h"

#include <OgreAnimation.h>
#include <OgreBone.h>
#include <OgreMeshManager.h>
#include <OgreMeshSerializer.h>
#include <OgreSkeletonManager.h>
#include <OgreSkeletonSerializer.h>
#include <OgreSubMesh.h>

#include <vorl/application/ZizirApplication.h>
#include <vorl/graphics/MeshFile.h>

using namespace Ogre;

RenderingLibrary::RenderingLibrary()
{
    struct Program final : Vorl::ZizirApplication
    {
        using ZizirApplication::ZizirApplication;

        void Work() override { RequestExit(); }
    };

    setenv( "HOME", ( m_home / "" ).c_str(), true );
    m_application = Vorl::MakeUnique<Program>( Vorl::ApplicationDesc{ "ConversionTest" } );
    m_application->Initialize( {} );
    m_application->Run();
}

RenderingLibrary::~RenderingLibrary()
{
    m_application->Shutdown();
}

MeshPtr LoadMesh( const std::string& path )
{
    std::string bytes = ReadWholeFile( path );
    const std::string key = Vorl::MeshKey;
    if ( bytes.substr( Vorl::MeshKeyOffset, key.size() ) != key )
        throw std::runtime_error( path + " is no mesh file" );
    bytes.replace( Vorl::MeshKeyOffset, key.size(), Vorl::LibraryMeshKey );
    auto out = std::make_shared<Mesh>( MeshManager::getSingletonPtr(), path, 0, "General", true );
    out->load();
    MeshSerializer().importMesh(
        std::make_shared<MemoryDataStream>( bytes.data(), bytes.size() ), out.get() );
    return out;
}

SkeletonPtr LoadSkeleton( const std::string& path )
{
    std::string bytes = ReadWholeFile( path );
    auto out = std::make_shared<Skeleton>( SkeletonManager::getSingletonPtr(), path, 0, "General", true );
    out->load();
    DataStreamPtr stream = std::make_shared<MemoryDataStream>( bytes.data(), bytes.size() );
    SkeletonSerializer().importSkeleton( stream, out.get() );
    return out;
}

static std::vector<Vector3> GetVectors( const Mesh& mesh, VertexElementSemantic semantic )
{
    std::vector<Vector3> out;
    for ( const SubMesh* subMesh : mesh.getSubMeshes() )
    {
        const VertexElement* element =
            subMesh->vertexData->vertexDeclaration->findElementBySemantic( semantic );
        const auto buffer = subMesh->vertexData->vertexBufferBinding->getBuffer( element->getSource() );
        const HardwareBufferLockGuard lock( buffer, HardwareBuffer::HBL_READ_ONLY );
        for ( std::size_t i = 0; i < subMesh->vertexData->vertexCount; ++i )
        {
            float* vector;
            element->baseVertexPointerToElement(
                static_cast<char*>( lock.pData ) + i * buffer->getVertexSize(), &vector );
            out.emplace_back( vector );
        }
    }
    return out;
}

std::vector<Vector3> GetPositions( const Mesh& mesh )
{
    return GetVectors( mesh, VES_POSITION );
}

std::vector<Vector3> GetNormals( const Mesh& mesh )
{
    return GetVectors( mesh, VES_NORMAL );
}

std::vector<Vector3> GetPositions(
    const Mesh& mesh, Skeleton& skeleton, const std::string& animation, float seconds )
{
    skeleton.reset( true );
    skeleton.getAnimation( animation )->apply( &skeleton, seconds );
    std::vector<Affine3> bones( skeleton.getNumBones() );
    skeleton._getBoneMatrices( bones.data() );

    const std::vector<Vector3> still = GetPositions( mesh );
    std::vector<Vector3> out( still.size(), Vector3::ZERO );
    std::size_t first = 0;
    for ( SubMesh* subMesh : mesh.getSubMeshes() )
    {
        for ( const auto& [vertex, assignment] : subMesh->getBoneAssignments() )
            out[first + vertex] += bones[assignment.boneIndex] * still[first + vertex] * assignment.weight;
        first += subMesh->vertexData->vertexCount;
    }
    return out;
}
