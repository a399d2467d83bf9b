#pragma once

#include <platform/gpu/Registers.h>

/// Both check what they are given, and fill in `work` when there is one.
namespace Gpu
{

void RunBuild( const Commands::Build& build, Access& access, Work* work );

/// Follows every shader record. `globals` is what the records' own arguments are added to.
void RunRays( const Commands::DispatchRays& rays, PipelineId id, const Pipeline& pipeline,
    const Registers& globals, Access& access, Work* work );

} // namespace Gpu
