#pragma once

#include <vorl/base/Variant.h>
#include <vorl/physics/AnimatedCollisions.h>
#include <vorl/physics/MeshReplacements.h>
#include <vorl/physics/physx/PhysxScene.h>
#include <vorl/world/System.h>

namespace Vorl
{

class PhysicsComponent;

/// Makes the bodies of a world's entities and steps them. Dynamic bodies move their entities (of several, the first
/// does); static and kinematic ones follow theirs. An entity that somebody else has moved takes its bodies along.
/// Bodies that only follow do not push the dynamic entity that they hang under.
/// When a body falls asleep, a PhysicsSleepEvent goes out on the system bus and to its entity.
///
/// Steps last "physx_step_ms"; what is left of a frame is bridged by interpolation.
class PhysicsSystem final : public SelfAware<PhysicsSystem, System>
{
public:
    /// There from the start, and until the system is destroyed.
    PhysxScene& GetScene() { return m_scene; }

    SystemPlace GetSystemPlace() const override { return SystemPlace::Physics; }

    void Init( World& world ) override;
    void Deinit() override;
    void Update( float deltaTime ) override;
    void Save( SerializationArchive& archive ) override;
    void Load( SerializationArchive& archive ) override;

    /// For systems that make actors of their own in Load: gives those their saved contacts too, and lets sleep
    /// what their coming has woken.
    void RestoreScene();

private:
    /// An entity with dynamic bodies, in the frame at hand.
    struct Mover
    {
        Entity ent;
        PhysicsComponent* physics;
        bool wasMoved; ///< by somebody else
        int depth;     ///< below its topmost parent
    };

    /// Takes the bodies away that were made of a mesh whose file has changed since.
    void ReleaseOutdatedBodies();

    /// Whether FollowEntity would surely find nothing to do. It changes nothing.
    bool HasStayed( Entity ent, const PhysicsComponent& physics ) const;

    /// Before the steps: brings the bodies to their entity, and tells whether somebody else has moved that.
    bool FollowEntity( Entity ent, PhysicsComponent& physics );
    /// For an entity whose bodies only follow it: the nearest above it with a dynamic body or a character, if any.
    Entity FindCarrier( Entity ent, const PhysicsComponent& physics ) const;
    /// Tells its bodies who takes them along, so that those who go together stand still to each other.
    void BoardVehicle( Entity ent, PhysicsComponent& physics, bool wasMoved );
    /// The nearest above an entity with kinematic bodies; without any its parent, if it has one.
    Entity FindVehicle( Entity ent ) const;
    void TakeAlong( PhysicsComponent& physics, const Math::Transform& place );
    void PlaceFollowers( Entity ent, PhysicsComponent& physics );

    /// After them: brings the entity to where its body was at a share of the last step.
    void FollowBody( const Mover& mover, float share );

    /// Has the tags of an entity made to fit its bodies.
    void RecordTags( Entity ent );

    PhysxScene m_scene;
    Optional<AnimatedCollisions> m_animatedCollisions;
    Optional<MeshReplacements> m_replacements;
    Vector<Mover> m_movers;
    Vector<std::uint8_t> m_snapshot; ///< of the scene, from Load until the first frame
    float m_leftOver = 0;            ///< seconds that no step has covered yet
};

} // namespace Vorl
