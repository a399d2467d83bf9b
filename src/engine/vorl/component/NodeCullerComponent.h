#pragma once

#include <vorl/base/Timer.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// How an entity takes nodes out of a game's navigation. The engine only stores it.
struct NodeCullerComponent
{
    Vector<int> nodes = Vector<int>( 900, -1 );
    UnorderedMap<int, int> node_mapper;
    std::uint32_t cost_type = 0; ///< a mask, see GraphCostIds
    int nav_mesh_cull_type = 0;
    float multiplayer = 1;
    float flow_field_size = 1.2f;
    std::uint32_t current_node_index = 0;
    std::uint16_t size = 0;
    bool manual = false;
    bool is_multi_dimension = false;

    static void Describe( TypeBuilder<NodeCullerComponent>& type );
};

/// How often that is done anew.
struct NodeCullerComponentUpdater
{
    Timer timer{ 0.1f };

    static void Describe( TypeBuilder<NodeCullerComponentUpdater>& type );
};

} // namespace Vorl
