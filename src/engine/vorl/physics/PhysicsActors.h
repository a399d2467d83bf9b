#pragma once

#include <platform/physx/PxRigidActor.h>
#include <vorl/base/Variant.h>
#include <vorl/entity/Entity.h>
#include <vorl/math/Transform.h>
#include <vorl/physics/PhysicsDesc.h>

/// What bodies, characters and the capsules of bones share: how an actor is made for an entity, and where it is.
namespace Vorl
{

class SkeletonComponent;
class World;

/// All of an actor but its pose. Shapes without geometry are left out.
physx::PxActorDesc MakeActorDesc( const PhysicsObjectDesc& object, Entity owner, const Math::Vector3& scale );

physx::PxContactFilter MakeContactFilter( std::uint8_t groupId, Entity owner );

/// An actor's name, also in a loaded world. The part is the index of an object in its description, or cControllerPart.
std::uint64_t GetActorName( Entity owner, std::uint32_t part );
inline constexpr std::uint32_t cControllerPart = ~0u;

/// Where an entity is in the world at this moment, whatever has moved it or its parents in this frame. The caller
/// writes TransformComponent, and reads ParentComponent and SkeletonComponent.
Math::Transform GetPlace( World& world, Entity ent );

/// Moves an entity there, turned as it is unless told otherwise, and tells what GetPlace will say from now on.
Math::Transform SetPlace( World& world, Entity ent, const Math::Vector3& position,
    const Optional<Math::Quaternion>& orientation = {} );

/// Whether shapes of the one scale serve for the other.
bool IsSameScale( const Math::Vector3& a, const Math::Vector3& b );

/// The pose of a bone; that of the entity if it has no such.
physx::PxTransform GetBonePose(
    const Math::Transform& place, const SkeletonComponent* skeleton, StringHash bone );

} // namespace Vorl
