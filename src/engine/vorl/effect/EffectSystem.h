#pragma once

#include <vorl/base/EraseIf.h>
#include <vorl/base/Variant.h>
#include <vorl/effect/EffectFinder.h>
#include <vorl/math/Random.h>
#include <vorl/world/ComponentObserver.h>
#include <vorl/world/System.h>

namespace Vorl
{

/// Makes and removes the entities that EffectDescs describe. It hears the requests of EffectRequests.h on both buses:
///
///     world.SendEvent( AttachEffectGroupRequest{ { torch }, "embers" } );
///     world.SendEvent( RemoveEffectsByGroupRequest{ { torch }, "embers", 5.0f } );
///
/// Requests count in the order in which they come, and only while their entity lives. A removal also ends the
/// effects that still wait for their own delay; its empty values stand for all. An effect that is to be left in
/// the world comes even if its owner has gone since it was started or its request heard, where the owner was last.
class EffectSystem final : public SelfAware<EffectSystem, System>
{
public:
    enum class RequestType : std::int32_t
    {
        Spawn = 0,
        Remove = 0,
        Attach = 1,
        Detach = 1,
        RemoveGroup = 2,
        Restart = 2
    };

    /// The attachment of a request whose transform is a place in the world, not one at the entity or its bone.
    static constexpr StringHash cInWorld = "<world>";

    /// One effect that waits for its time.
    struct SpawnOrAttachEffectRequest
    {
        RequestType type = RequestType::Spawn;
        float delay = 0;
        Math::Transform transform = {};
        IdString blueprint = {};
        StringHash attachment = {};
        StringHash group = {};
        Entity parent = {};
        Optional<bool> isAlwaysUp = {}; ///< not stored

        static void Describe( TypeBuilder<SpawnOrAttachEffectRequest>& type );
    };

    /// Restart starts what the description says by now, and removes all but those that are left in the world. What
    /// waits of a group that is to be left there still comes.
    struct RemoveOrDetachEffectRequest
    {
        RequestType type = RequestType::Remove;
        Entity parent = {};
        IdString blueprint = {};
        StringHash attachment = {};

        static void Describe( TypeBuilder<RemoveOrDetachEffectRequest>& type );
    };

    /// Starts a group, or removes those of its effects that have the blueprint and the attachment.
    struct EffectGroupRequest
    {
        RequestType type = RequestType::Spawn;
        float delay = 0;
        Entity entity = {};
        StringHash group = {};
        IdString blueprint = {};
        StringHash attachment = {};
        Math::Transform transform = {};

        static void Describe( TypeBuilder<EffectGroupRequest>& type );
    };

    /// Takes an effect that has gone off its owner's list.
    struct EffectCleanUpRequest
    {
        Entity parent;
        Entity effect;

        static void Describe( TypeBuilder<EffectCleanUpRequest>& type );
    };

    SystemPlace GetSystemPlace() const override { return SystemPlace::Effects; }

    void Init( World& world ) override;
    void Update( float deltaTime ) override;
    void Load( SerializationArchive& archive ) override;
    void Save( SerializationArchive& archive ) override;

    static void Describe( TypeBuilder<EffectSystem>& type );

private:
    void SubscribeToRequests();
    void Enqueue( const EffectGroupRequest& request );
    void ForgetRequests();

    /// Whether something is due afterwards.
    bool CountDown( float deltaTime );
    void NoteGoneEffects();
    void CleanUp();

    // These make and remove entities, and so run from the command buffer.
    void WorkOff( const Vector<Entity>& newcomers );
    void StartEntity( Entity ent );
    void HandleGroupRequest( const EffectGroupRequest& request );
    void RemoveEffects( Entity owner, StringHash group, IdString blueprint, StringHash attachment );
    void DetachEffects( const RemoveOrDetachEffectRequest& request );
    void SpawnEffect( const SpawnOrAttachEffectRequest& request );

    void VisitGroup( Entity owner, StringHash group, const EffectFinder::Visitor& visitor );
    void ScheduleStart( Entity owner );
    void ScheduleGroup( const EffectGroupRequest& request );
    SpawnOrAttachEffectRequest& Schedule( Entity owner, StringHash group, const Effect& effect );
    /// Drops those that wait, and returns the living ones for the caller to remove.
    Vector<Entity> EndEffects( Entity owner, StringHash group, IdString blueprint, StringHash attachment );
    Vector<Entity> EndEffects( const RemoveOrDetachEffectRequest& request );
    /// Has an entity start anew whose description has been replaced.
    void NoteDescription( Entity owner );
    bool IsAlwaysUp( const SpawnOrAttachEffectRequest& request );
    /// Tells once of an effect whose owner has no place.
    void CheckPlace( const SpawnOrAttachEffectRequest& request );
    /// Where an effect that is left in the world would be now.
    Math::Transform GetPlace( const SpawnOrAttachEffectRequest& request, bool isAlwaysUp ) const;

    // These are called as an entity loses its description, which it mostly does by going.
    /// Does what is due for it, since the command buffer would come too late.
    void SettleRequests( Entity owner );
    /// Gives the waiting effects that it leaves in the world their places.
    void SettlePlaces( Entity owner );

    template<class Function>
    void DropWaiting( Function isMeant )
    {
        const std::size_t count = m_spawnRequests.size();
        EraseIf( m_spawnRequests, isMeant );
        if ( m_spawnRequests.size() != count )
            m_leftBehind = {};
    }

    /// Which of the waiting effects an owner leaves in the world, should it go. As many may go at once, nobody looks
    /// through all of them for each.
    struct LeftBehind
    {
        UnorderedMap<Entity, Vector<std::size_t>> places; ///< in the list, by owner
        std::size_t count = 0;                            ///< of the list's effects that have been looked at
    };

    Vector<SpawnOrAttachEffectRequest> m_spawnRequests;
    LeftBehind m_leftBehind;
    Vector<RemoveOrDetachEffectRequest> m_removeRequests;
    Vector<EffectCleanUpRequest> m_cleanUpRequests;
    Vector<EffectGroupRequest> m_groupRequests;
    Vector<EffectGroupRequest> m_delayedGroupRequests;
    Random m_random{ 1 }; ///< the same choices in every run
    ComponentRemoveObserver m_goneEffects;

    ComponentCreateObserver m_newOwners;
    Detail::ObserverLink m_describedOwners;
    Detail::ObserverLink m_leavingOwners;
    EffectFinder m_finder;
    UnorderedSet<std::uint32_t> m_lostEffects; ///< the hashes of those that CheckPlace has told of
};

} // namespace Vorl
