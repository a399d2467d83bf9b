#include <vorl/drawing/PassSubmitEntry.h>

#include <vorl/report/Report.h>
#include <vorl/scene/Renderable.h>

namespace Vorl
{

std::size_t FillPassEntries(
    const Renderable& renderable, PassList passes, PassSubmitEntry* entries, std::size_t count )
{
    Ogre::RenderOperation operation;
    renderable.GetRenderOperation( operation );
    if ( !operation.vertexData || operation.vertexData->vertexCount == 0 )
        return 0;
    const bool isIndexed =
        operation.useIndexes && operation.indexData && operation.indexData->indexCount != 0;

    const std::size_t passCount = passes.size();
    VORL_ASSERT( count >= passCount );
    count = std::min( count, passCount );
    for ( std::uint32_t i = 0; i < count; ++i )
        entries[i] = { .pass = passes[i],
            .vertexData = operation.vertexData,
            .indexData = isIndexed ? operation.indexData : nullptr,
            .flatRenderable = &renderable,
            .entity = renderable.m_entityId,
            .passIndex = i,
            .operationType = std::uint8_t( operation.operationType ),
            .type = renderable.GetRenderableType() };
    return count;
}

} // namespace Vorl
