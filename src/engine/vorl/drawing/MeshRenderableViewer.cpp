#include <vorl/drawing/MeshRenderableViewer.h>

#include <cstring>

#include <vorl/drawing/FlatRenderableViewer.h>
#include <vorl/drawing/raytracing/AccelerationNode.h>
#include <vorl/material/Material.h>
#include <vorl/math/ToMatrix.h>

namespace Vorl
{

namespace
{

using Entry = FlatMeshRenderable::Entry;

const Entry& Of( const void* flat )
{
    return *static_cast<const Entry*>( flat );
}

/// None where bones never move it.
std::span<const std::uint16_t> GetBones( const Entry& entry )
{
    const Vector<std::uint16_t>& bones = entry.subMesh->blendIndexToBoneIndex;
    return { bones.data(), bones.size() };
}

/// What hangs on no bone, or on one that the skeleton lacks, is where the entity is; so is all without a skeleton,
/// whose program still asks for each bone.
std::size_t WriteMatrices( const Entry& entry, void* destination, std::size_t sizeOfOne )
{
    const FlatMeshRenderable& record = *entry.record;
    auto* next = static_cast<std::byte*>( destination );
    const auto write = [&]( const Math::Matrix4& matrix )
    {
        std::memcpy( next, &matrix, sizeOfOne );
        next += sizeOfOne;
    };
    if ( GetBones( entry ).empty() )
        write( record.skeleton ? GetEntityMatrix( record ) : record.GetMatrices()[0] );
    for ( const std::uint16_t bone : GetBones( entry ) )
        write( record.skeleton && bone < record.transformCount ? record.GetMatrices()[bone]
                                                               : GetEntityMatrix( record ) );
    return next - static_cast<std::byte*>( destination );
}

/// Reads the entries of a frame's records, and never a renderable.
struct MeshRenderableViewer final : FlatRenderableViewer
{
    void ViewCollect( ViewQueue& queue, std::span<const VisibleRecord> records ) const override
    {
        for ( const VisibleRecord& visible : records )
        {
            const FlatMeshRenderable& record = FlatMeshRenderable::Of( *visible.node );
            for ( const Entry& entry : record.GetEntries() )
                if ( queue.Accepts( entry.renderQueueGroup ) &&
                     entry.subMesh->GetVertexData().vertexCount != 0 )
                    queue.Add(
                        MakeMeshEntry( entry, *visible.node ), entry.material->GetPasses(), record.centre );
        }
    }

    /// Mostly its record stands right before it, and its matrix behind.
    void Prefetch( const void* flat ) const override
    {
        constexpr std::ptrdiff_t cCacheLine = 64;
        for ( const int line : { -1, 0, 1, 2 } )
            __builtin_prefetch( static_cast<const char*>( flat ) + line * cCacheLine );
    }

    std::span<const Math::Matrix4> GetWorldTransforms(
        const void* flat, ConcurrentPageAllocator& memory ) const override
    {
        if ( !Of( flat ).record->skeleton && GetBones( Of( flat ) ).size() <= 1 )
            return Of( flat ).record->GetMatrices();
        const auto gathered = memory.AllocateArray<Math::Matrix4>( GetNumWorldTransforms( flat ) );
        WriteWorldTransforms4x4( flat, gathered.data() );
        return gathered;
    }

    std::size_t WriteWorldTransforms4x4( const void* flat, void* destination ) const override
    {
        return WriteMatrices( Of( flat ), destination, sizeof( Math::Matrix4 ) );
    }

    std::size_t WriteWorldTransforms3x4( const void* flat, void* destination ) const override
    {
        return WriteMatrices( Of( flat ), destination, cSize3x4 );
    }

    std::size_t GetNumWorldTransforms( const void* flat ) const override
    {
        return std::max<std::size_t>( GetBones( Of( flat ) ).size(), 1 );
    }

    bool HasMultipleTransforms( const void* flat ) const override
    {
        return Of( flat ).record->transformCount > 1 && !GetBones( Of( flat ) ).empty();
    }

    std::span<const float> GetCustomParameter( const void* flat, IdString name ) const override
    {
        const ConstantEntry* const parameter = Of( flat ).FindParameter( name );
        return parameter ? parameter->GetFloats() : std::span<const float>();
    }

    int GetNumCustomParameters( const void* flat ) const override { return Of( flat ).GetParameterCount(); }

    void GetRenderOperation( const void* flat, Ogre::RenderOperation& operation ) const override
    {
        GetSubMeshRenderOperation( *Of( flat ).subMesh, operation );
    }

    Ogre::AccelerationStructure* GetAccelerationStructure( const void* flat ) const override
    {
        const Mesh::SubMesh& part = *Of( flat ).subMesh;
        if ( !part.accelerationStructure )
        {
            Ogre::RenderOperation operation;
            GetRenderOperation( flat, operation );
            FitAccelerationStructure( part.accelerationStructure, operation );
        }
        return part.accelerationStructure.get();
    }
};

const bool s_filed = FileRenderableViewer<RT_MESH, MeshRenderableViewer>();

} // namespace

PassSubmitEntry MakeMeshEntry( const Entry& entry, const FrameNode& node )
{
    constexpr MeshRenderableViewer cViewer{};
    const Ogre::IndexData& indices = entry.subMesh->GetIndexData();
    const Math::Vector3& scale = entry.record->transform.scale;
    return { .vertexData = &entry.subMesh->GetVertexData(),
        .indexData = indices.indexCount != 0 ? &indices : nullptr,
        .flatRenderable = &entry,
        .entity = node.entity,
        .passIndex = entry.index,
        .userFlags = node.userFlags,
        .transformCount = std::uint32_t( cViewer.GetNumWorldTransforms( &entry ) ),
        .submitKey = entry.renderQueueGroup,
        .flags = std::uint8_t(
            ( cViewer.HasMultipleTransforms( &entry ) ? PassSubmitEntry::MultipleTransforms : 0 ) |
            ( entry.record->canShareDraw ? PassSubmitEntry::SharesDraws : 0 ) |
            ( scale.x * scale.y * scale.z < 0 ? PassSubmitEntry::Mirrored : 0 ) |
            ( node.isTeleported ? PassSubmitEntry::Teleported : 0 ) ) };
}

Math::Matrix4 GetEntityMatrix( const FlatMeshRenderable& record )
{
    return ToMatrix( record.transform );
}

} // namespace Vorl
