#pragma once

#include <vorl/memory/Allocator.h>

namespace Vorl
{

/// Zeroed memory straight from the system, in whole pages: the size is rounded up to the system's page
/// size. A null block when there is none.
Block AllocateVirtualMemory( std::size_t size );

/// Returns such a block to the system; an empty one is ignored.
void ReleaseVirtualMemory( Block block );

/// Has the system back what it can of any block with pages of 2 MiB. They save the processor most of its
/// address look-ups, but are taken whole with their first byte.
void AskForLargePages( Block block );

} // namespace Vorl
