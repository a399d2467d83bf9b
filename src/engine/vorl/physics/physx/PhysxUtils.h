#pragma once

#include <platform/physx/PxRigidActor.h>
#include <vorl/base/Variant.h>
#include <vorl/physics/PhysicsBatchQuery.h>

/// The border between the engine's values and those of the physics layer.
///
///     object.actor->addImpulse( ToPx( hit.direction * 50 ) );
namespace Vorl
{

inline physx::PxVec3 ToPx( const Math::Vector3& v )
{
    return { v.x, v.y, v.z };
}

inline physx::PxTransform ToPx( const Math::Vector3& position, const Math::Quaternion& q )
{
    return { ToPx( position ), physx::PxQuat{ .x = q.x, .y = q.y, .z = q.z, .w = q.w }.getNormalized() };
}

/// Without the scale.
inline physx::PxTransform ToPx( const Math::Transform& transform )
{
    return ToPx( transform.position, transform.orientation );
}

inline Math::Vector3 FromPx( const physx::PxVec3& v )
{
    return { v.x, v.y, v.z };
}

inline Math::Quaternion FromPx( const physx::PxQuat& q )
{
    return { q.w, q.x, q.y, q.z };
}

PhysicsQueryHit FromPx( const physx::PxQueryHit& hit );

/// The `userData` of an entity's actors. That of the first entity is null.
inline void* ToPxUserData( Entity ent )
{
    return reinterpret_cast<void*>( std::uintptr_t( ent.GetId() ) );
}

/// The geometry of a shape, which holds its mesh. None for a plain PhysicsShape, and, after a report, for sizes that
/// are not above 0 and finite, or a mesh that cannot be had. It waits for a mesh that is not loaded.
Optional<physx::PxGeometryHolder> ToPxGeometry( const PhysicsShape& shape );

/// ToPxGeometry with its pose, on a body of some scale. A shape that lies askew is stretched along its own axes.
Optional<physx::PxShapeDesc> ToPxShape( const PhysicsShape& shape, const Math::Vector3& scale );

} // namespace Vorl
