#pragma once

#include <vorl/config/ConfigVariable.h>

namespace Ogre
{

extern Vorl::ConfigVariable<bool> g_d3d12DebugLayer;
extern Vorl::ConfigVariable<bool> g_d3d12GpuValidation; ///< brings the debug layer with it
extern Vorl::ConfigVariable<bool> g_d3d12GpuDump;
extern Vorl::ConfigVariable<bool> g_d3d12DisableResidencyManager;

} // namespace Ogre
