#pragma once

#include <vorl/base/Timer.h>
#include <vorl/base/Vector.h>
#include <vorl/component/NullOnCopyPointer.h>
#include <vorl/math/Vector3.h>

namespace Vorl
{

struct CachedMovement;

/// A corner of a path.
struct NavMeshMovementPoint
{
    std::uint32_t graph_cost = 0;
    std::uint32_t type = 0;
    Math::Vector3 origin;

    static void Describe( TypeBuilder<NavMeshMovementPoint>& type );
};

/// What a game's navigation keeps of an entity that walks on a mesh. The engine only stores it.
struct NavMeshMovementComponent
{
    NullOnCopyPointer<CachedMovement> cached_movement = nullptr;
    Vector<NavMeshMovementPoint> path_points;
    Vector<int> flow_fields_indexes = Vector<int>( 8, 0 );
    int current_node_index = -1;
    Math::Vector3 target_origin;
    std::uint32_t target_entity_id = 0xFFFFFFFF;
    float current_speed = 10;
    float max_speed = 10;
    float angle_turn_speed = 180;
    float acceleration = 0;
    Math::Vector3 velocity;
    Math::Vector3 force;
    Math::Vector3 flow_fields_force;
    float unit_soft_radius = 1;
    std::uint32_t ignore_cost_mask = 0; ///< see GraphCostIds
    Timer path_update_timer;
    Math::Vector3 seek_path_origin;
    std::uint32_t current_path_point_idx = 0;
    std::uint16_t dominance_group = 0;
    std::uint16_t update_path_slot = 0;
    std::uint8_t state = 1;
    std::uint8_t type = 2;
    bool can_move = true;
    bool is_target_visible = false;
    bool should_calculate_path = true;
    bool is_target_nearby = false;
    bool is_only_separation = false;

    static void Describe( TypeBuilder<NavMeshMovementComponent>& type );
};

/// An entity that flies.
struct AirNavigationComponent
{
    float dynamic_height = 11;
    float keep_height_speed = 0;

    static void Describe( TypeBuilder<AirNavigationComponent>& type );
};

/// Marks one that walks.
struct GroundNavigationComponent
{
};

/// Marks one that stands in the way.
struct StaticNavigationComponent
{
};

} // namespace Vorl
