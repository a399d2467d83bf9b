#pragma once

#include <vorl/config/ConfigVariable.h>

/// The settings that reach shaders as automatic constants.
namespace Vorl
{

extern ConfigVariable<float> g_fogMaxDistance;
extern ConfigVariable<float> g_fsrBloomScale;
extern ConfigVariable<float> g_fsrMipBias;
extern ConfigVariable<float> g_fsrRcasSharpness;
extern ConfigVariable<float> g_taaMaxFrameTime;
extern ConfigVariable<float> g_taaMaxFrameTimeHistory;
extern ConfigVariable<float> g_taaMinFrameTime;
extern ConfigVariable<float> g_taaMinFrameTimeHistory;
extern ConfigVariable<float> g_vrsVarianceCutoff;

} // namespace Vorl
