#pragma once

#include <platform/physx/PxRigidActor.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/entity/Entity.h>
#include <vorl/physics/AnimatedCollisionDesc.h>
#include <vorl/physics/physx/PhysxPtr.h>
#include <vorl/skeleton/Skeleton.h>

namespace Vorl
{

class World;

/// The part of PhysicsSystem that keeps the capsules of the entities with an AnimatedCollisionDesc at their bones.
class AnimatedCollisions
{
public:
    AnimatedCollisions( World& world, physx::PxScene& scene );
    AnimatedCollisions( const AnimatedCollisions& ) = delete;
    ~AnimatedCollisions();

    void Update();

private:
    struct Limb
    {
        std::int16_t bone;
        std::int16_t child;
        float length = 0; ///< that the capsule was made for
        PhysxPtr<physx::PxRigidActor> actor;
    };

    struct Figure
    {
        AnimatedCollisionDesc desc;
        SharedPtr<const Skeleton> skeleton;
        Vector<Limb> limbs;
    };

    static Vector<Limb> ChooseLimbs( const AnimatedCollisionDesc& desc, const BoneTable& bones );
    void Stretch(
        Limb& limb, const physx::PxVec3& from, const physx::PxVec3& to, Entity owner, std::uint8_t groupId );

    World& m_world;
    physx::PxScene& m_scene;
    UnorderedMap<std::uint32_t, Figure> m_figures; ///< by the id of the entity
    std::uint32_t m_removalCallback;
};

} // namespace Vorl
