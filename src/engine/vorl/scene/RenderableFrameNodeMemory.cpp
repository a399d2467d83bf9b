#include <vorl/scene/RenderableFrameNodeMemory.h>

#include <algorithm>

#include <vorl/base/SortByKey.h>

namespace Vorl
{

static constexpr auto cKeyOf = []( const FrameNode& node ) { return GetSortKey( node ); };

void RenderableFrameNodeMemory::Reset()
{
    m_nodes.clear();
    m_groups = {};
    m_arena.Reset();
}

std::span<FrameNode> RenderableFrameNodeMemory::AppendFrameNodes( std::size_t count )
{
    m_nodes.resize( m_nodes.size() + count );
    return GetFrameNodes().last( count );
}

void RenderableFrameNodeMemory::SortFrameNodes()
{
    SortByKey( m_nodes, m_spareNodes, cKeyOf );
    const std::span<FrameNode> nodes = GetFrameNodes();
    m_nodes.resize( nodes.size() - std::ranges::unique( nodes, {}, cKeyOf ).size() );
    FindGroups();
}

void RenderableFrameNodeMemory::DropEmptyNodes()
{
    const std::span<FrameNode> nodes = GetFrameNodes();
    m_nodes.resize(
        nodes.size() - std::ranges::remove( nodes, nullptr, &FrameNode::m_flatRenderable ).size() );
    FindGroups();
}

void RenderableFrameNodeMemory::FindGroups()
{
    const std::span<FrameNode> nodes = GetFrameNodes();
    for ( int type = 0; type < RT_COUNT; ++type )
        m_groups[type] = std::ranges::equal_range( nodes, RenderableType( type ), {}, &FrameNode::type );
}

} // namespace Vorl
