#pragma once

#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// A cell of the grid that a game lays over its ground.
struct GridSpatialCoords
{
    std::uint16_t u = 0;
    std::uint16_t v = 0;

    static void Describe( TypeBuilder<GridSpatialCoords>& type );
};

/// The cell that an entity is in.
struct GridSpatialComponent
{
    GridSpatialCoords coords;

    static void Describe( TypeBuilder<GridSpatialComponent>& type );
};

/// How a component takes part in the grid.
struct SpatialNode
{
};

} // namespace Vorl
