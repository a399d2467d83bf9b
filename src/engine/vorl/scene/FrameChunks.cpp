#include <vorl/scene/FrameChunks.h>

#include <algorithm>

#include <vorl/base/SmallVector.h>
#include <vorl/world/RunInParallel.h>

namespace Vorl
{

FrameChunks::FrameChunks( const GraphicsScene& scene )
{
    for ( int type = 0; type < RT_COUNT; ++type )
        m_steps[type] = scene.GetFrameSteps( RenderableType( type ) );
}

void FrameChunks::ForEachChunk( std::span<FrameNode> nodes,
    const std::function<void( RenderableFrameSteps&, std::span<FrameNode> )>& function ) const
{
    SmallVector<std::span<FrameNode>, 128> chunks;
    while ( !nodes.empty() )
    {
        const std::span<FrameNode> most = nodes.first( std::min( nodes.size(), cFrameNodesPerChunk ) );
        chunks.emplace_back(
            most.begin(), std::ranges::upper_bound( most, most.front().type, {}, &FrameNode::type ) );
        nodes = nodes.subspan( chunks.back().size() );
    }
    RunInParallel( chunks.size(),
        [&]( std::size_t index ) { function( *m_steps[chunks[index].front().type], chunks[index] ); } );
}

} // namespace Vorl
