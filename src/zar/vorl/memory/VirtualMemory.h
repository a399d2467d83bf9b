#pragma once

#include <vorl/memory/Allocator.h>

namespace Vorl
{

/// Has the system back what it can of any block with pages of 2 MiB. They save the processor most of its
/// address look-ups, but are taken whole with their first byte.
void AskForLargePages( Block block );

} // namespace Vorl
