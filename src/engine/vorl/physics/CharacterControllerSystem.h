#pragma once

#include <vorl/base/Vector.h>
#include <vorl/math/Transform.h>
#include <vorl/physics/GroundMarks.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/world/System.h>

namespace physx
{
class PxScene;
}

namespace Vorl
{

class CharacterControllerComponent;

/// Moves the entities with a CharacterControllerComponent through the scene of the world's PhysicsSystem, which it
/// runs after. One that somebody else has moved takes its controller along; how it is turned plays no part.
/// They plan their ways all at once, and then go one after the other. Where somebody before them has crossed theirs,
/// they plan again.
class CharacterControllerSystem final : public SelfAware<CharacterControllerSystem, System>
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Characters; }

    void Init( World& world ) override;
    void Deinit() override;
    void Load( SerializationArchive& archive ) override;
    void Save( SerializationArchive& archive ) override;
    void Update( float deltaTime ) override;

private:
    struct Move
    {
        Entity ent;
        CharacterControllerComponent* character;
        physx::PxVec3 way;
    };

    void Plan( const Move& move ) const;
    void CarryOut( const Move& move );

    /// Brings the controller to its entity; makes it if need be.
    void FollowEntity( Entity ent, CharacterControllerComponent& character );
    void CreateController(
        Entity ent, CharacterControllerComponent& character, const Math::Transform& place );

    physx::PxScene* m_scene = nullptr;
    mutable CharacterControllerFilterCallback m_filter; ///< the same for all, and without a state
    Vector<Move> m_moves;                               ///< of the frame at hand
    GroundMarks m_ways;                                 ///< of those who have moved in it
};

} // namespace Vorl
