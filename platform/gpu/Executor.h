#pragma once

#include <platform/gpu/Access.h>
#include <platform/gpu/Work.h>

namespace Gpu
{

/// Runs one list. Its draws, dispatches and builds are added to `work`, when that is given.
void RunCommands( const CommandList& list, Access& access, std::vector<Work>* work );

} // namespace Gpu
