#pragma once

#include <mutex>
#include <vector>

#include <vorl/base/Vector.h>
#include <vorl/entity/Entity.h>
#include <vorl/math/Frustum.h>

namespace Vorl
{

/// Finds the entities that a frustum sees among many. It keeps the boxes of neighbours together in blocks, with some
/// room around them, so that small moves leave all as it is.
///
///     tree.SetBox( ent, box );
///     tree.Update();
///     tree.Query( frustum, entities );
///
/// Any number of threads may ask while none changes it.
class BoxTree
{
public:
    /// Makes an entity known, without a box. One that is known stays as it is.
    void Add( Entity ent );

    void Remove( Entity ent );

    /// For one that is known; a box that is empty or not finite counts as none. Threads may set those of different
    /// entities at once. Queries go by it after the next Update.
    void SetBox( Entity ent, const Math::Aabb& box );

    void Update();

    /// Appends those whose box the frustum can see, and those without one.
    void Query( const Math::Frustum& frustum, Vector<Entity>& entities ) const;

    /// Empty for one that has none.
    Math::Aabb GetBox( Entity ent ) const;

    /// Around all boxes, and a little more. Where something was before counts for some updates.
    Math::Aabb GetBounds() const;

private:
    struct Block
    {
        Math::Aabb room; ///< around all of its boxes; empty where there are none
        Vector<Math::Aabb> boxes;
        Vector<Entity> entities; ///< theirs
        bool hasChanged = false; ///< so that its room has to be measured
    };

    /// Parts space at a right angle to an axis, or names the block for what is there.
    struct Node
    {
        float Math::Vector3::*axis = nullptr; ///< null for a block
        float border = 0;
        std::uint32_t next = 0; ///< the block, or the first of two nodes
    };

    struct Slot
    {
        Entity ent;
        std::uint32_t block;
        std::uint32_t index; ///< in its block
    };

    static constexpr std::uint32_t cWithoutBox = 0; ///< the block of those that have none
    static constexpr std::uint32_t cFirstBlock = 1;

    const Slot* Find( Entity ent ) const;
    void Put( Entity ent, const Math::Aabb& box, std::uint32_t block );
    Math::Aabb Take( Slot slot );
    /// Puts it into the block for its place.
    void Place( Entity ent, const Math::Aabb& box );
    void Split( std::uint32_t node );
    void MeasureRooms();
    void PlaceAll();

    std::vector<Slot> m_slots; ///< by the index of the entity
    std::vector<Block> m_blocks = std::vector<Block>( cFirstBlock + 1 );
    std::vector<Node> m_nodes{ { .next = cFirstBlock } };
    std::size_t m_updateCount = 0;
    std::mutex m_mutex;      ///< guards the next one
    Vector<Entity> m_strays; ///< those that have left their room
};

} // namespace Vorl
