#pragma once

#include <span>

#include <platform/physx/PxGeometry.h>
#include <vorl/resource/Resource.h>

namespace Vorl
{

/// The collision data of a ".nxs" file. Its first byte tells the kind, and the rest is what the function of that kind
/// has cooked: "C" for physx::cookTriangleMesh, "V" for cookConvexMesh, "H" for cookHeightField.
///
///     SharedPtr<PhysxMesh> yard = ResourceManager::Instance()->Load<PhysxMesh>( "yard_collision.nxs" );
class PhysxMesh final : public SelfAware<PhysxMesh, Resource>
{
public:
    enum MeshType : std::uint32_t
    {
        MT_NONE, ///< it is not loaded
        MT_CONVEX,
        MT_TRIANGLE,
        MT_HEIGHTFIELD
    };

    using SelfAware::SelfAware;

    /// False, and it stays as it was, when the bytes are damaged.
    bool Read( std::span<const char> file );

    MeshType GetMeshType() const { return m_type; }

    /// Unscaled. A copy keeps the data alive, whatever becomes of the resource.
    const physx::PxGeometryHolder& GetGeometry() const { return m_geometry; }

private:
    MeshType m_type = MT_NONE;
    physx::PxGeometryHolder m_geometry;
};

} // namespace Vorl
