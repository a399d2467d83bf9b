#include <contrib/ogre/d3d12/D3D12Settings.h>

namespace Ogre
{

Vorl::ConfigVariable<bool> g_d3d12DebugLayer( "d3d12_debug_layer", 2, false );
Vorl::ConfigVariable<bool> g_d3d12GpuValidation( "d3d12_gpu_validation", 2, false );
Vorl::ConfigVariable<bool> g_d3d12GpuDump( "d3d12_gpu_dump", 2, false );
Vorl::ConfigVariable<bool> g_d3d12DisableResidencyManager( "d3d12_disable_residency_manager", 2, false );

// Configurations name it; the choice of the adapter does not ask for it.
static Vorl::ConfigVariable<std::uint64_t> s_minDedicatedMemory(
    "d3d12_min_dedicated_memory", 4, std::uint64_t( 2 ) << 30 );

} // namespace Ogre
