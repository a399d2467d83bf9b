#pragma once

#include <span>

#include <vorl/math/Transform.h>
#include <vorl/world/System.h>

namespace Vorl
{

class PhysicsBatchQuery;
struct PhysicsQueryResult;
class PhysicsSystem;
struct TriggerComponent;

/// Finds out who is inside each trigger, by one batch of overlaps a frame. For those who have come and gone it
/// sends EnteredTriggerEvent and LeftTriggerEvent, on the system bus and to the trigger's owner. Neither the
/// trigger nor its owner counts as a visitor; visitors also leave by dying, and when the trigger is disabled.
///
/// It goes behind PhysicsSystem and the system that computes the world transforms.
class TriggerSystem final : public SelfAware<TriggerSystem, System>
{
public:
    void Init( World& world ) override;
    void Deinit() override;
    void Update( float deltaTime ) override;

private:
    /// A trigger in the frame at hand.
    struct Entry
    {
        Entity ent;
        TriggerComponent* trigger;
        const Math::Transform* place; ///< null for one that sees nobody
        std::uint32_t queryCount;
    };

    /// How much the batch can hold. It only grows.
    struct Room
    {
        std::uint32_t queries = 64;
        std::uint32_t hits = 1024;
        std::uint32_t hitsPerQuery = 32;
    };

    /// The results for all entries, in their order. It asks again with more room until no hit is missing.
    const PhysicsQueryResult* FindOverlaps( std::uint32_t queryCount );
    void ReleaseBatch();
    void UpdateVisitors( const Entry& entry, std::span<const PhysicsQueryResult> results );

    PhysicsSystem* m_physics = nullptr;
    PhysicsBatchQuery* m_batch = nullptr;
    Room m_room;
    // Kept for their memory.
    Vector<Entry> m_entries;
    Vector<Entity> m_inside;
};

} // namespace Vorl
