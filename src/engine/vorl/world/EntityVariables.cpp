#include <vorl/config/ConfigVariable.h>
#include <vorl/math/Vector3.h>
#include <vorl/reflection/Attribute.h>

namespace Vorl
{

// The settings of entity modules that stand nowhere else. Each moves to the module that comes to read it.

static constexpr int cFlags = 4;

static ConfigVariable<bool> s_switches[] = {
    { "r_show_team_ids", cFlags, false },
    { "mark_all_not_visible", cFlags, false },
    { "show_animation_states", cFlags, false },
    { "r_debug_dirty_component", cFlags, false },
    { "r_show_bounds", cFlags, false },
    { "r_show_databases", cFlags, false },
    { "r_show_entity_blueprints", cFlags, false },
    { "r_show_entity_ids", cFlags, false },
    { "r_show_entity_names", cFlags, false },
    { "r_show_light_ranges", cFlags, false },
    { "show_air_flow_fields", cFlags, false },
    { "show_air_grid", cFlags, false },
    { "show_air_navmesh", cFlags, false },
    { "show_ground_flow_fields", cFlags, false },
    { "show_ground_grid", cFlags, false },
    { "show_ground_navmesh", cFlags, false },
    { "show_static_collisions", cFlags, false },
    { "show_physx_lines", cFlags, false },
    { "r_debug_camera_shake", cFlags, false },
    { "r_debug_octree", cFlags, false },
    { "sound_system_v2_1_audible_only", cFlags, true },
    { "r_show_triggers", cFlags, false },
    { "debug_log_sounds", cFlags, false },
    { "debug_sound_groups", cFlags, false },
    { "debug_sound_system_playback_stats", cFlags, false },
    { "sound_system_print_stats", cFlags, false },
};

static ConfigVariable<int> s_integers[] = {
    { "g_team_spatial_depth", cFlags, 5 },
    { "trace_entity_animation_transitions", cFlags, 0 },
    { "camera_shake_function", cFlags, 0 },
};

// The index of an entity; none at first.
static ConfigVariable<unsigned> s_entities[] = {
    { "r_show_ent_bounds", cFlags, 0xFFFFFFFF },
    { "r_show_entity_database", cFlags, 0xFFFFFFFF },
};

static ConfigVariable<float> s_numbers[] = {
    { "visible_frustum_margin", cFlags, 0.0f },
    { "camera_far_clip_max_distance", cFlags, 300.0f },
    { "camera_far_clip_min_distance", cFlags, 0.0f },
    { "camera_shake_default_max_power", cFlags, 2.0f },
    { "sound_head_radius", cFlags, 1.0f },
    { "sound_max_distance", cFlags, 200.0f },
    { "sound_softer_spacial_radius", cFlags, 4.0f },
};

static ConfigVariable<UtfString> s_debugCameraFrustum( "r_debug_camera_frustum", cFlags, "" );
static ConfigVariable<Math::Vector3> s_ears3rdPersonOffset(
    "sound_ears_3rd_person_offset", cFlags, { 20, 0, 0 } );

static ConfigVariable<bool> s_vibration( "vibration", 2, true );
static const bool s_vibrationNamed =
    ( s_vibration.AddAttribute<DisplayNameAttribute>( "gui/menu/settings/vibration" ), true );

} // namespace Vorl
