#pragma once

#include <vorl/config/ConfigVariable.h>

namespace Vorl
{

extern ConfigVariable<bool> g_soundAudibleOnly;          ///< placed sounds play only within earshot
extern ConfigVariable<float> g_soundMaxDistance;         ///< how far that reaches
extern ConfigVariable<float> g_soundHeadRadius;          ///< within it a sound has no direction
extern ConfigVariable<float> g_soundSofterSpacialRadius; ///< how much farther it has less of one
extern ConfigVariable<bool> g_soundPrintStats;           ///< logs every frame where the sounds are

} // namespace Vorl
