#pragma once

#include <vorl/math/Transform.h>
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
///
///     world.AddSystem<PhysicsSystem>();
///     world.AddSystem<CharacterControllerSystem>();
class CharacterControllerSystem final : public SelfAware<CharacterControllerSystem, System>
{
public:
    void Init( World& world ) override;
    void Deinit() override;
    void Load( SerializationArchive& archive ) override;
    void Update( float deltaTime ) override;

private:
    /// Brings the controller to its entity; makes it if need be.
    void FollowEntity( Entity ent, CharacterControllerComponent& character );
    void CreateController(
        Entity ent, CharacterControllerComponent& character, const Math::Transform& place );
    void Move( Entity ent, CharacterControllerComponent& character, float seconds, float gravity );

    physx::PxScene* m_scene = nullptr;
    CharacterControllerFilterCallback m_filter;
};

} // namespace Vorl
