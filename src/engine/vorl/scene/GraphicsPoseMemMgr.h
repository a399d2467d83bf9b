#pragma once

#include <span>
#include <vector>

#include <vorl/math/Transform.h>
#include <vorl/memory/PagedBlockAllocator.h>

namespace Vorl
{

/// The largest number of bones that has a pool; more come from the heap.
inline constexpr std::size_t GRAPHICS_MAX_POSE_PERMUTATION_COUNT = 255;

/// Blocks of bone transforms for one logic state, from a pool for each number of bones. For one thread at a time.
class GraphicsPoseMemMgr
{
public:
    GraphicsPoseMemMgr();

    /// None for no bones.
    std::span<Math::Transform> Allocate( std::size_t count );
    void Free( std::span<Math::Transform> block );

private:
    std::vector<PagedBlockAllocator> m_pools; ///< for one bone, for two, and so on
};

} // namespace Vorl
