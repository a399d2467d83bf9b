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

/// Finds out who is inside each trigger, side by side on the workers. For those who have come and gone it
/// sends EnteredTriggerEvent and LeftTriggerEvent, on the system bus and to the trigger's owner. Neither the
/// trigger nor its owner counts as a visitor; visitors also leave by dying, and when the trigger is disabled.
class TriggerSystem final : public SelfAware<TriggerSystem, System>
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Triggers; }

    void Init( World& world ) override;
    void Deinit() override;
    void Update( float deltaTime ) override;

private:
    /// A trigger in the frame at hand.
    struct Entry
    {
        Entity ent;
        TriggerComponent* trigger;
        const Math::Transform* place = nullptr; ///< null for one that sees nobody
        std::uint32_t queryCount = 0;
    };

    /// Others are inside than before.
    struct Change
    {
        const Entry* entry;
        Entity owner;
        Vector<Entity> inside;
    };

    /// How much a batch can hold. It only grows.
    struct Room
    {
        std::uint32_t queries = 32;
        std::uint32_t hits = 256;
        std::uint32_t hitsPerQuery = 32;
    };

    /// Entries that follow each other, and what one worker finds out about them.
    struct Share
    {
        std::span<Entry> entries;
        Vector<Change> changes; ///< in the order of the entries
        PhysicsBatchQuery* batch = nullptr;
        Room room;
        Vector<Entity> inside; ///< kept for its memory
    };

    void Look( Share& share ) const;

    /// It asks again with more room until no hit is missing. The results are in the order of the entries.
    std::span<const PhysicsQueryResult> FindOverlaps( Share& share ) const;
    void ReleaseBatch( Share& share ) const;
    void FindVisitors( const Entry& entry, std::span<const PhysicsQueryResult> results, Share& share ) const;
    void CarryOut( const Change& change );

    PhysicsSystem* m_physics = nullptr;
    // Kept for their memory.
    Vector<Share> m_shares;
    Vector<Entry> m_entries;
};

} // namespace Vorl
