#include <vorl/scene/GraphicsPoseMemMgr.h>

namespace Vorl
{

static constexpr std::size_t cBonesPerPage = 2048;

GraphicsPoseMemMgr::GraphicsPoseMemMgr()
{
    m_pools.reserve( GRAPHICS_MAX_POSE_PERMUTATION_COUNT );
    for ( std::size_t count = 1; count <= GRAPHICS_MAX_POSE_PERMUTATION_COUNT; ++count )
        m_pools.emplace_back( count * sizeof( Math::Transform ), cBonesPerPage / count );
}

std::span<Math::Transform> GraphicsPoseMemMgr::Allocate( std::size_t count )
{
    if ( count == 0 )
        return {};
    const std::size_t size = count * sizeof( Math::Transform );
    void* const block = count <= m_pools.size() ? m_pools[count - 1].Allocate( size )
                                                : GetDefaultAllocatorCore()->Allocate( size );
    if ( !block )
        throw std::bad_alloc();
    return { static_cast<Math::Transform*>( block ), count };
}

void GraphicsPoseMemMgr::Free( std::span<Math::Transform> block )
{
    if ( block.size() > m_pools.size() )
        GetDefaultAllocatorCore()->Deallocate( block.data() );
    else if ( !block.empty() )
        m_pools[block.size() - 1].Deallocate( block.data() );
}

} // namespace Vorl
