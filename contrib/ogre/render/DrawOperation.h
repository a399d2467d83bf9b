#pragma once

#include <cstdint>

#include <OgreRenderOperation.h>

namespace Ogre
{

/// One draw. What lies in a shared buffer is found by `vertexStart` and `indexStart`.
struct DrawOperation
{
    using Type = RenderOperation::OperationType;

    /// The number of indices, or of vertices where there are none.
    std::uint32_t getElementCount() const
    {
        return std::uint32_t( isIndexed() ? indexData->indexCount : vertexData->vertexCount );
    }

    bool isIndexed() const { return indexData && indexData->indexBuffer; }

    const VertexData* vertexData = nullptr; ///< without a declaration the program makes the vertices up
    const IndexData* indexData = nullptr;
    std::uint16_t numberOfInstances = 1;
    Type operationType = RenderOperation::OT_TRIANGLE_LIST;
};

} // namespace Ogre
