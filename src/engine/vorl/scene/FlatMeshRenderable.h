#pragma once

#include <vorl/graphics/Mesh.h>
#include <vorl/scene/RenderableFrameNodeMemory.h>

namespace Vorl
{

class Material;
class MeshComponent;
class MeshRenderable;
class Skeleton;
class SkeletonComponent;

/// The record by which a mesh travels from the world to a frame. Who draws it needs nothing else.
///
///     const FlatMeshRenderable& record = FlatMeshRenderable::Of( node );
///     for ( const FlatMeshRenderable::Entry& entry : record.GetEntries() )
///         Draw( *entry.subMesh, *entry.material, record.GetMatrices() );
struct FlatMeshRenderable
{
    /// One sub-mesh with one of its materials.
    struct Entry
    {
        const FlatMeshRenderable* record;
        const Material* material;
        const Mesh::SubMesh* subMesh;
        std::uint32_t index; ///< in the record; parameters name it by their `user_data`
        std::uint8_t renderQueueGroup;

        /// Its own parameter of that name, else that of the whole mesh, else null.
        const ConstantEntry* FindParameter( IdString name ) const;

        /// Its own and those of the whole mesh.
        int GetParameterCount() const;
    };

    Math::Transform transform; ///< of the entity
    Math::Vector3 centre;      ///< the middle of its bounds, in the world
    const Mesh* mesh;
    const Skeleton* skeleton; ///< null without bones
    /// In a logic state the bones in the world, in the renderable's pose memory, or else `transform`. In a frame,
    /// the matrices.
    const void* transforms;
    ConstantList parameters;
    std::uint32_t transformCount;
    std::uint32_t entryCount : 31;  ///< they stand right behind it
    std::uint32_t canShareDraw : 1; ///< it has no parameters of its own, or says that they do not matter

    static const FlatMeshRenderable& Of( const FrameNode& node )
    {
        return *static_cast<const FlatMeshRenderable*>( node.m_flatRenderable );
    }

    std::span<const Entry> GetEntries() const
    {
        return { reinterpret_cast<const Entry*>( this + 1 ), entryCount };
    }

    /// In a frame: the entity's, or for each bone the one that takes a vertex from the binding pose into the world.
    std::span<const Math::Matrix4> GetMatrices() const
    {
        return { static_cast<const Math::Matrix4*>( transforms ), transformCount };
    }
};

/// Makes the record of a logic state.
struct FlatMeshWriter
{
    const MeshComponent* component;
    MeshRenderable* renderable;
    const Math::Transform* place;
    const SkeletonComponent* skeleton; ///< may be null

    std::size_t GetRequiredSize() const;

    /// The bones go into the renderable's poses of that state, which have been reserved.
    const FlatMeshRenderable& Write( FrameBlock& block, int stateIndex ) const;
};

/// Makes the record of a frame from those of two states. Bones of another skeleton are not blended with.
struct FlatMeshBlender
{
    const FlatMeshRenderable& older;
    const FlatMeshRenderable& newer;

    std::size_t GetRequiredSize() const;
    const FlatMeshRenderable& Write( FrameBlock& block, BlendWeights weights ) const;
};

} // namespace Vorl
