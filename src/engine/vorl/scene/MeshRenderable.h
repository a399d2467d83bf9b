#pragma once

#include <vorl/graphics/Mesh.h>
#include <vorl/scene/GraphicsPoseMemMgr.h>
#include <vorl/scene/Renderable.h>

namespace Vorl
{

class Skeleton;

/// How one part of a mesh is drawn.
struct SubMeshEntry
{
    SmallVector<SharedPtr<Material>, 1> materials;
    const Mesh::SubMesh* subMesh;
    std::uint8_t renderQueueGroup = cDefaultRenderGroup;

    /// Its own group, unless that leaves the choice to that one of its materials.
    std::uint8_t GetRenderQueue( std::size_t materialIndex ) const;
};

/// What a MeshComponent has handed over. Only the logic side reads it: the render side gets FlatMeshRenderable.
class MeshRenderable final : public SynchronizableRenderable
{
public:
    ~MeshRenderable() override;

    /// With an entry for each sub-mesh, which has no materials yet.
    void SetMesh( SharedPtr<Mesh> mesh );

    const SharedPtr<Mesh>& GetMesh() const { return m_mesh; }

    std::span<SubMeshEntry> GetSubMeshEntries() { return { m_entries.data(), m_entries.size() }; }

    /// Null when there is none.
    SubMeshEntry* GetSubMeshEntry( std::size_t index )
    {
        return index < m_entries.size() ? &m_entries[index] : nullptr;
    }

    void SetSkeleton( SharedPtr<const Skeleton> skeleton ) { m_skeleton = std::move( skeleton ); }

    const SharedPtr<const Skeleton>& GetSkeleton() const { return m_skeleton; }

    /// Where the bones of a logic state stand.
    std::span<Math::Transform> GetPoses( int stateIndex ) const { return m_poses[stateIndex].transforms; }

    /// Replaces that block if it has another size. The memory has to outlive this.
    void ReservePoses( int stateIndex, std::size_t count, GraphicsPoseMemMgr& memory );

    /// Asks for what an extraction reads.
    void Prefetch() const
    {
        __builtin_prefetch( &m_mesh );
        __builtin_prefetch( &m_entries );
        __builtin_prefetch( reinterpret_cast<const char*>( &m_entries + 1 ) - 1 );
    }

private:
    struct PoseBlock
    {
        std::span<Math::Transform> transforms;
        GraphicsPoseMemMgr* memory = nullptr;
    };

    SharedPtr<Mesh> m_mesh;
    SmallVector<SubMeshEntry, 1> m_entries;
    SharedPtr<const Skeleton> m_skeleton;
    std::array<PoseBlock, cLogicStateCount> m_poses;
};

} // namespace Vorl
