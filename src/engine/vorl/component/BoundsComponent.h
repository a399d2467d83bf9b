#pragma once

#include <vorl/math/Aabb.h>
#include <vorl/math/Transform.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// The box of an entity in its own space.
struct LocalAabbDesc
{
    Math::Aabb local_aabb;

    static void Describe( TypeBuilder<LocalAabbDesc>& type );
};

/// The box of an entity that has none in its own space.
struct WorldAabbDesc
{
    Math::Aabb world_aabb;

    static void Describe( TypeBuilder<WorldAabbDesc>& type );
};

/// The room that an entity takes. BoundsSystem computes the box in the world from the entity's own; while
/// that is empty, the one in the world stays as it was given.
struct BoundsComponent
{
    Math::Aabb aabb;
    Math::Aabb world_aabb;

    void Unpack( const LocalAabbDesc& description ) { aabb = description.local_aabb; }

    void Unpack( const WorldAabbDesc& description ) { world_aabb = description.world_aabb; }

    void Pack( LocalAabbDesc& description ) const { description.local_aabb = aabb; }

    void Pack( WorldAabbDesc& description ) const { description.world_aabb = world_aabb; }

    static void Describe( TypeBuilder<BoundsComponent>& type );
};

/// A place in somebody's list of bounds.
struct BoundsInstance
{
    std::uint64_t owner = 0; ///< not stored
    std::uint64_t idx = 0;

    static void Describe( TypeBuilder<BoundsInstance>& type );
};

/// The smallest box along the axes around a box that is scaled, turned and moved. An empty one stays empty.
Math::Aabb TransformAabb( const Math::Aabb& box, const Math::Transform& transform );

} // namespace Vorl
