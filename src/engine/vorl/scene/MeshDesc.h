#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/scene/RenderableCustomParameters.h>
#include <vorl/scene/RenderableType.h>

namespace Vorl
{

/// A MeshComponent as blueprints and saved worlds have it.
struct MeshDesc
{
    /// Materials for one part of the mesh.
    struct SubMesh
    {
        UnorderedMap<StringHash, IdString> slotMaterials;
        std::uint64_t id = 0xFFFFFFFF;
        IdString material; ///< of the slot "default"

        static void Describe( TypeBuilder<SubMesh>& type );
    };

    RenderableCustomParameters customParameters;
    Vector<SubMesh> subMeshes;
    IdString material; ///< for all parts; empty leaves them those of the mesh
    IdString mesh;
    int flags = RF_VISIBLE | RF_CAST_SHADOWS; ///< of which a component takes the shadows
    std::uint32_t userFlags = 0;
    std::uint8_t renderGroup = cNoRenderGroup;

    static void Describe( TypeBuilder<MeshDesc>& type );
};

} // namespace Vorl
