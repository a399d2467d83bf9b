#include <vorl/physics/physx/PhysxMesh.h>

#include <platform/physx/PxConvexMesh.h>
#include <platform/physx/PxHeightField.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/resource/ResourcePlugin.h>

namespace Vorl
{

bool PhysxMesh::Read( std::span<const char> file )
{
    const auto take = [&]<class Mesh>( char mark, MeshType type,
                          std::unique_ptr<Mesh> ( *create )( std::span<const char> ) )
    {
        std::shared_ptr<const Mesh> mesh =
            !file.empty() && file[0] == mark ? create( file.subspan( 1 ) ) : nullptr;
        if ( !mesh )
            return false;
        m_type = type;
        m_geometry = physx::PxMeshGeometry<Mesh>{ std::move( mesh ) };
        return true;
    };
    return take( 'C', MT_TRIANGLE, physx::createTriangleMesh ) ||
           take( 'V', MT_CONVEX, physx::createConvexMesh ) ||
           take( 'H', MT_HEIGHTFIELD, physx::createHeightField );
}

namespace
{

class PhysxMeshPlugin final : public ResourcePluginOf<PhysxMesh>
{
public:
    PhysxMeshPlugin()
        : ResourcePluginOf( { "nxs" } )
    {
    }

private:
    bool Prepare( PhysxMesh& mesh, MemoryStream& file ) override
    {
        return mesh.Read( { file.GetData(), std::size_t( file.GetSize() ) } );
    }
};

const bool s_filed = FileResourcePlugin<PhysxMeshPlugin>();

} // namespace

} // namespace Vorl
