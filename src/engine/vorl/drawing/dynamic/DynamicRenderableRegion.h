#pragma once

#include <vorl/base/IdString.h>
#include <vorl/math/Aabb.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// A part of the buffers of a DynamicGeometryComponent that is drawn with one material.
struct DynamicRenderableRegion
{
    std::uint64_t vertexStart = 0;
    std::uint64_t indexStart = 0;
    std::uint64_t vertexCount = 0;
    std::uint64_t indexCount = 0;   ///< 0 draws the vertices in their order; indices count from `vertexStart`
    IdString materialId;            ///< empty for that of the component
    Math::Aabb aabb;                ///< in the entity's space; what has none is seen by every view
    std::uint8_t operationType = 4; ///< as the rendering library numbers them: a list of triangles

    static void Describe( TypeBuilder<DynamicRenderableRegion>& type );
};

} // namespace Vorl
