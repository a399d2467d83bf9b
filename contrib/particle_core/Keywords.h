#pragma once

#include <algorithm>
#include <iterator>

#include <vorl/base/StringHash.h>

namespace ParticleCore
{

struct Keyword
{
    constexpr Keyword( const char* text )
        : hash( text )
        , name( text )
    {
    }

    Vorl::StringHash hash;
    Vorl::UtfStringView name;
};

/// The words that particle files are written in.
// clang-format off
inline constexpr Keyword KeywordTable[] = {
    // Shared by several kinds of elements
    "group_mask", "acceleration", "max_increment", "min_increment", "number_of_iterations", "colour_change",
    "initial_colour", "random_initial_colour", "use_vertex_colours", "use_own_rotation", "max_deviation",
    "time_step", "box_width", "box_height", "box_depth", "velocity", "speed", "rotation_speed", "rotation",
    "rotation_axis", "normal", "step", "number_of_segments", "max_elements", "update_interval",
    "distance_threshold", "material", "mesh_name", "radius", "enabled", "position", "keep_local",
    "less_than", "greater_than", "equals", "visual_particle", "emitter_particle", "affector_particle",
    "technique_particle", "system_particle", "point", "vertex", "increase", "alias", "use_alias",
    "since_start_system",
    // Systems
    "system", "iteration_interval", "nonvisible_update_timeout", "fixed_timeout", "lod_distances",
    "main_camera_name", "smooth_lod", "fast_forward", "scale", "scale_velocity", "scale_time",
    "tight_bounding_box", "category", "fade_out", "cache_count",
    // Techniques
    "technique", "visual_particle_quota", "emitted_emitter_quota", "emitted_affector_quota",
    "emitted_technique_quota", "emitted_system_quota", "lod_index", "default_particle_width",
    "default_particle_height", "default_particle_depth", "spatial_hashing_cell_dimension",
    "spatial_hashing_cell_overlap", "spatial_hashtable_size", "spatial_hashing_update_interval",
    "max_velocity",
    // Renderers
    "renderer", "render_queue_group", "sorting", "texture_coords_define", "texture_coords_rows",
    "texture_coords_set", "texture_coords_columns", "use_soft_particles", "soft_particles_contrast_power",
    "soft_particles_scale", "soft_particles_delta",
    // Emitters
    "emitter", "direction", "orientation", "range_start_orientation", "range_end_orientation",
    "start_orientation_range", "end_orientation_range", "duration", "repeat_delay", "emits", "angle",
    "emission_rate", "time_to_live", "mass", "start_texture_coords", "end_texture_coords",
    "start_texture_coords_range", "end_texture_coords_range", "texture_coords", "start_colour_range",
    "end_colour_range", "colour", "all_particle_dimensions", "particle_width", "particle_height",
    "particle_depth", "auto_direction", "force_emission", "simple",
    // Affectors
    "affector", "mass_affector", "exclude_emitter", "affect_specialisation", "special_default",
    "special_ttl_increase", "special_ttl_decrease",
    // Observers, event handlers, behaviours and externs
    "observer", "observe_particle_type", "observe_interval", "observe_until_event", "handler", "behaviour",
    "extern", "attachable_distance_threshold",
    // Values that vary
    "control_point", "min", "max", "oscillate_frequency", "oscillate_phase", "oscillate_base",
    "oscillate_amplitude", "oscillate_type", "dyn_oscillate", "dyn_random", "dyn_curved_linear",
    "dyn_curved_spline", "sine", "square", "camera_dependency",
    // Kinds of renderers
    "beam_update_interval", "beam_max_elements", "beam_deviation", "beam_number_segments",
    "beam_jump_segments", "beam_texcoord_direction", "beam_vertex_colours", "tcd_u", "tcd_v",
    "billboard_type", "billboard_origin", "billboard_rotation_type", "common_direction", "common_up_vector",
    "point_rendering", "accurate_facing", "oriented_common", "oriented_self", "oriented_shape",
    "perpendicular_common", "perpendicular_self", "top_left", "top_center", "top_right", "center_left",
    "center_right", "center", "bottom_left", "bottom_center", "bottom_right", "texcoord",
    "entity_renderer_mesh_name", "entity_orientation_type", "ent_oriented_self",
    "ent_oriented_self_mirrored", "ent_oriented_shape", "light_renderer_light_type",
    "light_renderer_queue_group", "light_renderer_specular", "light_renderer_att_range",
    "light_renderer_att_constant", "light_renderer_att_linear", "light_renderer_att_quadratic",
    "light_renderer_spot_inner", "light_renderer_spot_outer", "light_renderer_falloff",
    "light_renderer_powerscale", "spot", "flash_frequency", "flash_length", "flash_random",
    "ribbontrail_vertex_colours", "ribbontrail_max_elements", "ribbontrail_length", "ribbontrail_width",
    "ribbontrail_width_change", "ribbontrail_random_initial_colour", "ribbontrail_initial_colour",
    "ribbontrail_colour_change",
    // Kinds of emitters
    "box_em_width", "box_em_height", "box_em_depth", "circle_em_radius", "circle_em_step",
    "circle_em_angle", "circle_em_random", "emit_random", "circle_em_normal", "line_em_end",
    "line_em_max_increment", "line_em_min_increment", "line_em_max_deviation", "mesh_surface_mesh_name",
    "mesh_surface_distribution", "mesh_surface_scale", "edge", "heterogeneous_1", "heterogeneous_2",
    "homogeneous", "add_position", "random_position", "master_technique_name", "master_emitter_name",
    "sphere_surface_em_radius", "vertex_em_step", "vertex_em_segments", "vertex_em_iterations",
    "vertex_em_mesh_name",
    // Kinds of affectors
    "align_aff_resize", "resize", "box_collider_width", "box_collider_height", "box_collider_depth",
    "friction", "bouncyness", "intersection", "collision_friction", "collision_bouncyness",
    "collision_intersection", "collision_type", "bounce", "flow", "none", "point", "box", "inner_collision",
    "avoidance_radius", "time_colour", "colour_aff_time_colour", "colour_operation", "multiply", "set",
    "force_vector", "force_application", "force_aff_vector", "force_aff_application", "add", "average",
    "forcefield_type", "realtime", "matrix", "delta", "force", "octaves", "frequency", "amplitude",
    "persistence", "forcefield_size", "worldsize", "ignore_negative_x", "ignore_negative_y",
    "ignore_negative_z", "movement", "movement_frequency", "geom_rot_use_own_rotation",
    "geom_rot_rotation_speed", "geom_rot_axis", "gravity", "adjustment", "collision_response",
    "ip_adjustment", "ip_collision_response", "average_velocity", "angle_based_velocity", "jet_aff_accel",
    "end", "drift", "line_aff_max_deviation", "line_aff_time_step", "line_aff_end", "line_aff_drift",
    "follower_max_distance", "follower_min_distance", "max_distance", "min_distance", "path_follower_point",
    "plane_collider_normal", "rand_aff_max_deviation_x", "rand_aff_max_deviation_y",
    "rand_aff_max_deviation_z", "max_deviation_x", "max_deviation_y", "max_deviation_z",
    "rand_aff_time_step", "rand_aff_direction", "use_direction", "xyz_scale", "x_scale", "y_scale",
    "z_scale", "velocity_scale", "stop_at_flip", "sinef_aff_frequency_min", "sinef_aff_frequency_max",
    "min_frequency", "max_frequency", "sphere_collider_radius", "time_step_animation",
    "texture_coords_start", "texture_coords_end", "start_texture_coords_range", "end_texture_coords_range",
    "texture_animation_type", "texture_start_random", "loop", "up_down", "random", "simple",
    "tex_rot_use_own_rotation", "tex_rot_speed", "tex_rot_rotation", "velocity_matching_radius",
    "vortex_aff_vector", "vortex_aff_speed",
    // Kinds of observers and event handlers
    "count_threshold", "event_flag", "position_x", "position_y", "position_z", "random_threshold",
    "on_time", "velocity_threshold", "force_affector", "pre_post", "enable_component", "emitter_component",
    "affector_component", "technique_component", "observer_component", "force_emitter",
    "number_of_particles", "inherit_position", "inherit_direction", "inherit_orientation",
    "inherit_time_to_live", "inherit_mass", "inherit_texture_coord", "inherit_colour", "inherit_width",
    "inherit_height", "inherit_depth", "scale_fraction", "scale_type", "st_time_to_live", "st_velocity",
    // Kinds of externs
    "physx_shape", "physx_actor_group", "physx_shape_group", "physx_group_mask", "physx_angular_velocity",
    "physx_angular_damping", "physx_material_index", "shape", "actor_group", "shape_group",
    "angular_velocity", "angular_damping", "material_index", "Box", "Sphere", "Capsule",
    "rest_particles_per_meter", "rest_density", "kernel_radius_multiplier", "motion_limit_multiplier",
    "collision_distance_multiplier", "packet_size_multiplier", "stiffness", "viscosity", "surface_tension",
    "damping", "external_acceleration", "restitution_for_static_shapes",
    "dynamic_friction_for_static_shapes", "static_friction_for_static_shapes",
    "attraction_for_static_shapes", "restitution_for_dynamic_shapes", "dynamic_friction_for_dynamic_shapes",
    "static_friction_for_dynamic_shapes", "attraction_for_dynamic_shapes", "collision_response_coefficient",
    "collision_group", "simulation_method", "collision_method", "flags", "visualization", "disable_gravity",
    "collision_twoway", "fluid_enabled", "hardware", "priority_mode", "project_to_plane",
    "strict_cooking_format", "intercollision", "no_intercollision", "mix_intercollision", "static",
    "dynamic", "scene_mesh_name", "scene_material_name", "scene_node_scale", "scene_node_position",
};

// clang-format on

/// The key of an attribute in files. A word that is no keyword does not compile.
struct Key
{
    consteval Key( const char* word )
        : name( word )
    {
        if ( std::ranges::find( KeywordTable, Vorl::StringHash( word ), &Keyword::hash ) ==
             std::end( KeywordTable ) )
            throw "this is no keyword";
    }

    const char* name;
};

} // namespace ParticleCore
