#include <vorl/sound/SoundVariables.h>

#include <vorl/math/Vector3.h>

namespace Vorl
{

static constexpr int cFlags = 4;

ConfigVariable<bool> g_soundAudibleOnly( "sound_system_v2_1_audible_only", cFlags, true );
ConfigVariable<float> g_soundMaxDistance( "sound_max_distance", cFlags, 200.0f );
ConfigVariable<float> g_soundHeadRadius( "sound_head_radius", cFlags, 1.0f );
ConfigVariable<float> g_soundSofterSpacialRadius( "sound_softer_spacial_radius", cFlags, 4.0f );
ConfigVariable<bool> g_soundPrintStats( "sound_system_print_stats", cFlags, false );

// These are for games to read.
static ConfigVariable<bool> s_switches[] = {
    { "debug_log_sounds", cFlags, false },
    { "debug_sound_groups", cFlags, false },
    { "debug_sound_system_playback_stats", cFlags, false },
};
static ConfigVariable<Math::Vector3> s_ears3rdPersonOffset(
    "sound_ears_3rd_person_offset", cFlags, { 20, 0, 0 } );

} // namespace Vorl
