#pragma once

#include <span>

#include <contrib/ogre/render/DrawOperation.h>
#include <vorl/entity/Entity.h>
#include <vorl/scene/RenderableType.h>

namespace Vorl
{

class PassRecord;
class Renderable;

/// The passes of a technique.
using PassList = std::span<const PassRecord* const>;

/// One pass of one thing in one view: what is ordered, and then drawn.
struct PassSubmitEntry
{
    enum Flags : std::uint8_t
    {
        MultipleTransforms = 1,
        SharesDraws = 2, ///< it has no parameters of its own
        Mirrored = 4,    ///< its triangles are turned round
        Teleported = 8   ///< it was elsewhere in the last frame
    };

    const PassRecord* pass = nullptr;
    const Ogre::VertexData* vertexData = nullptr;
    const Ogre::IndexData* indexData = nullptr; ///< null without indices
    const void* flatRenderable = nullptr;       ///< what the viewer of its kind reads
    Entity entity;                              ///< what has none has no last frame
    std::uint32_t passIndex = 0;                ///< for a mesh, the index of the entry in its record
    std::uint32_t userFlags = 0;
    std::uint32_t transformCount = 1;
    std::uint8_t operationType = Ogre::RenderOperation::OT_TRIANGLE_LIST;
    RenderableType type = RT_MESH;
    std::uint8_t submitKey = cDefaultRenderGroup; ///< its group
    std::uint8_t flags = 0;

    Ogre::DrawOperation GetOperation( std::uint16_t instances = 1 ) const
    {
        return { vertexData, indexData, instances, Ogre::DrawOperation::Type( operationType ) };
    }
};

/// The body of a FillPassNodes: an entry for each pass, with the renderable's operation, kind and entity. Answers how
/// many: none where there is nothing to draw. Too little room is reported.
std::size_t FillPassEntries(
    const Renderable& renderable, PassList passes, PassSubmitEntry* entries, std::size_t count );

} // namespace Vorl
