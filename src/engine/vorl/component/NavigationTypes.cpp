#include <vorl/component/NavigationComponents.h>
#include <vorl/component/NodeCullerComponent.h>
#include <vorl/component/SpatialGrid.h>
#include <vorl/identity/GraphCostIds.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

void NavMeshMovementPoint::Describe( TypeBuilder<NavMeshMovementPoint>& type )
{
    type.Field( "origin", &NavMeshMovementPoint::origin );
    type.Field( "graph_cost", &NavMeshMovementPoint::graph_cost );
    type.Field( "type", &NavMeshMovementPoint::type );
}

void NavMeshMovementComponent::Describe( TypeBuilder<NavMeshMovementComponent>& type )
{
    using Self = NavMeshMovementComponent;
    type.Field( "cached_movement", &Self::cached_movement ).Flags( FF_RUN_TIME );
    type.Field( "path_points", &Self::path_points );
    type.Field( "ignore_cost_mask", &Self::ignore_cost_mask ).Serializer<&SerializeGraphCostMask>();
    type.Field( "flow_fields_indexes", &Self::flow_fields_indexes ).Flags( FF_RUN_TIME );
    type.Field( "current_node_index", &Self::current_node_index ).Flags( FF_RUN_TIME );
    type.Field( "flow_fields_force", &Self::flow_fields_force ).Flags( FF_RUN_TIME );
    type.Field( "target_origin", &Self::target_origin );
    type.Field( "target_entity_id", &Self::target_entity_id );
    type.Field( "current_speed", &Self::current_speed );
    type.Field( "max_speed", &Self::max_speed );
    type.Field( "angle_turn_speed", &Self::angle_turn_speed );
    type.Field( "acceleration", &Self::acceleration );
    type.Field( "velocity", &Self::velocity );
    type.Field( "force", &Self::force );
    type.Field( "unit_soft_radius", &Self::unit_soft_radius );
    type.Field( "path_update_timer", &Self::path_update_timer );
    type.Field( "seek_path_origin", &Self::seek_path_origin );
    type.Field( "current_path_point_idx", &Self::current_path_point_idx );
    type.Field( "dominance_group", &Self::dominance_group );
    type.Field( "update_path_slot", &Self::update_path_slot ).Flags( FF_RUN_TIME );
    type.Field( "state", &Self::state );
    type.Field( "type", &Self::type );
    type.Field( "can_move", &Self::can_move );
    type.Field( "is_only_separation", &Self::is_only_separation );
    type.Field( "is_target_visible", &Self::is_target_visible );
    type.Field( "should_calculate_path", &Self::should_calculate_path );
    type.Field( "is_target_nearby", &Self::is_target_nearby );
}

void AirNavigationComponent::Describe( TypeBuilder<AirNavigationComponent>& type )
{
    type.Field( "dynamic_height", &AirNavigationComponent::dynamic_height );
    type.Field( "keep_height_speed", &AirNavigationComponent::keep_height_speed );
}

void NodeCullerComponent::Describe( TypeBuilder<NodeCullerComponent>& type )
{
    using Self = NodeCullerComponent;
    type.Field( "size", &Self::size );
    type.Field( "nav_mesh_cull_type", &Self::nav_mesh_cull_type );
    type.Field( "manual", &Self::manual );
    type.Field( "is_multi_dimension", &Self::is_multi_dimension );
    type.Field( "multiplayer", &Self::multiplayer );
    type.Field( "nodes", &Self::nodes ).Flags( FF_RUN_TIME );
    type.Field( "flow_field_size", &Self::flow_field_size );
    type.Field( "current_node_index", &Self::current_node_index ).Flags( FF_RUN_TIME );
    type.Field( "node_mapper", &Self::node_mapper ).Flags( FF_RUN_TIME );
    type.Field( "cost_type", &Self::cost_type ).Serializer<&SerializeGraphCostMask>();
}

void NodeCullerComponentUpdater::Describe( TypeBuilder<NodeCullerComponentUpdater>& type )
{
    type.Field( "timer", &NodeCullerComponentUpdater::timer );
}

void GridSpatialCoords::Describe( TypeBuilder<GridSpatialCoords>& type )
{
    type.Field( "u", &GridSpatialCoords::u );
    type.Field( "v", &GridSpatialCoords::v );
}

void GridSpatialComponent::Describe( TypeBuilder<GridSpatialComponent>& type )
{
    type.Field( "coords", &GridSpatialComponent::coords );
}

static const bool s_filed =
    FileTypes<NavMeshMovementPoint, GridSpatialCoords>() &&
    FileComponents<NavMeshMovementComponent, AirNavigationComponent, GroundNavigationComponent,
        StaticNavigationComponent, NodeCullerComponent, NodeCullerComponentUpdater, GridSpatialComponent>();

} // namespace Vorl
