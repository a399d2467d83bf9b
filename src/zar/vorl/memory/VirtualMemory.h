#pragma once

#include <vorl/memory/Allocator.h>

namespace Vorl
{

/// Zeroed memory straight from the system, in whole pages: the size is rounded up to the system's page
/// size. A null block when there is none.
Block AllocateVirtualMemory( std::size_t size );

/// Returns such a block to the system; an empty one is ignored.
void ReleaseVirtualMemory( Block block );

} // namespace Vorl
