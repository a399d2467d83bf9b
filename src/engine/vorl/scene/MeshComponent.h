#pragma once

#include <vorl/base/SmallVector.h>
#include <vorl/base/Variant.h>
#include <vorl/math/Aabb.h>
#include <vorl/resource/ResourceHandle.h>
#include <vorl/scene/MeshDesc.h>
#include <vorl/scene/RenderableComponent.h>

namespace Vorl
{

class Material;
class Mesh;

/// Lets an entity show a mesh; without one it shows nothing. Each sub-mesh is drawn with the material of each of its
/// slots, of which "default" is the first.
///
///     MeshComponent& rock = *world.AddComponent<MeshComponent>( ent );
///     rock.SetMesh( "meshes/rock.mesh" );
///     rock.SetSubMeshSlotMaterial( 0, "glow", "lava" );
///
/// Meshes and materials are loaded when they are set. One that is missing is reported and keeps its name, while the
/// error mesh or the error material is shown until it comes.
class MeshComponent final : public RenderableComponent
{
public:
    static constexpr StringHash cDefaultSlot = "default";

    MeshComponent()
        : RenderableComponent( RT_MESH )
    {
    }

    explicit MeshComponent( IdString meshName )
        : MeshComponent()
    {
        SetMesh( meshName );
    }

    /// With the materials that the mesh names, whatever has been chosen before.
    void SetMesh( IdString name );

    IdString GetMeshName() const { return m_source.GetName(); }

    const SharedPtr<Mesh>& GetMesh() const { return m_mesh; }

    Math::Aabb GetLocalBounds() const;

    /// Goes back to the materials that the mesh names.
    void ResetSubMeshMaterials();

    /// For the default slot of every sub-mesh.
    void SetMaterial( IdString materialId );

    IdString GetMaterial() const { return m_material; }

    void SetSubMeshMaterial( std::uint64_t subMesh, IdString material )
    {
        SetSubMeshSlotMaterial( subMesh, cDefaultSlot, material );
    }

    /// A new slot goes behind the others. A sub-mesh that is not there is reported.
    void SetSubMeshSlotMaterial( std::uint64_t subMesh, StringHash slot, IdString material );

    /// Empty when there is no such slot.
    IdString GetSubMeshMaterial( std::uint64_t subMesh, StringHash slot = cDefaultSlot ) const;

    /// For all sub-meshes, in place of the groups of their materials.
    void SetRenderGroup( std::uint8_t group ) override;

    /// Takes the latest mesh of its name, and keeps the materials that have been chosen.
    void RefreshMesh();

    /// Takes the latest materials of its names.
    void RefreshMaterials();

    void Synchronize() override;

    void Unpack( const MeshDesc& description );
    void Pack( MeshDesc& description ) const;

    static void Describe( TypeBuilder<MeshComponent>& type );

private:
    struct Slot
    {
        std::uint32_t subMesh;
        StringHash name;
        ResourceHandle<Material> source;
        SharedPtr<Material> material; ///< what is shown; null until LoadMaterials

        IdString GetMaterialName() const { return source.GetName(); }
    };

    // The first three only note names, so that only the materials that count in the end are loaded.
    void TakeMesh( IdString name );
    void NameMaterialsOfMesh();
    void NameMaterial( std::uint64_t subMesh, StringHash slot, IdString material );
    void LoadMaterials();

    /// All of Unpack but the mesh.
    void UnpackLook( const MeshDesc& description );
    bool HasSubMesh( std::uint64_t subMesh ) const;
    std::uint32_t GetSubMeshCount() const;
    /// Whether it is another than the mesh gives.
    bool IsChosen( const Slot& slot ) const;

    static bool Serialize( SerializationArchive& archive, MeshComponent& component );

    ResourceHandle<Mesh> m_source;
    SharedPtr<Mesh> m_mesh; ///< what is shown
    IdString m_material;
    SmallVector<Slot, 1> m_slots; ///< by sub-mesh, and then in the order in which they were named
    Optional<std::uint8_t> m_groupOverride;
    bool m_isMeshMissing = false;
};

} // namespace Vorl
