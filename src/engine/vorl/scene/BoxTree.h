#pragma once

#include <mutex>
#include <vector>

#include <vorl/base/Vector.h>
#include <vorl/entity/Entity.h>
#include <vorl/math/Frustum.h>
#include <vorl/memory/UniquePtr.h>

struct btDbvt;
struct btDbvtNode;

namespace Vorl
{

/// Finds the entities that a frustum sees among many. The tree has each box with some room around it, so that small
/// moves leave it as it is.
///
///     tree.SetBox( ent, box );
///     tree.Update();
///     tree.Query( frustum, entities );
///
/// Any number of threads may ask while none changes it.
class BoxTree
{
public:
    BoxTree();
    ~BoxTree();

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

    /// Around all boxes, and a little more.
    Math::Aabb GetBounds() const;

private:
    static constexpr std::uint32_t cNowhere = ~0u;

    struct alignas( 64 ) Slot
    {
        Math::Aabb box;
        Math::Aabb room; ///< what its leaf covers
        btDbvtNode* leaf = nullptr;
        Entity ent;
        std::uint32_t boxlessIndex = cNowhere;
    };

    const Slot* Find( Entity ent ) const;
    void Place( Slot& slot );
    void SetBoxless( Slot& slot, bool isBoxless );

    UniquePtr<btDbvt> m_tree;
    std::vector<Slot> m_slots; ///< by the index of the entity
    Vector<Entity> m_boxless;
    std::mutex m_mutex;      ///< guards the next one
    Vector<Entity> m_strays; ///< those that have left their room
};

} // namespace Vorl
