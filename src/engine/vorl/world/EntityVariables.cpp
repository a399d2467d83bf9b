#include <vorl/config/ConfigVariable.h>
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
    { "r_show_triggers", cFlags, false },
};

static ConfigVariable<int> s_integers[] = {
    { "g_team_spatial_depth", cFlags, 5 },
    { "camera_shake_function", cFlags, 0 },
};

// The index of an entity; none at first.
static ConfigVariable<unsigned> s_entities[] = {
    { "r_show_ent_bounds", cFlags, 0xFFFFFFFF },
    { "r_show_entity_database", cFlags, 0xFFFFFFFF },
};

static ConfigVariable<float> s_numbers[] = {
    { "camera_far_clip_max_distance", cFlags, 300.0f },
    { "camera_far_clip_min_distance", cFlags, 0.0f },
    { "camera_shake_default_max_power", cFlags, 2.0f },
};

static ConfigVariable<UtfString> s_debugCameraFrustum( "r_debug_camera_frustum", cFlags, "" );

static ConfigVariable<bool> s_vibration( "vibration", 2, true );
static const bool s_vibrationNamed =
    ( s_vibration.AddAttribute<DisplayNameAttribute>( "gui/menu/settings/vibration" ), true );

} // namespace Vorl
