#pragma once

#include "../PxMath.h"

#include <LinearMath/btTransform.h>

/// The border between the interface's values and Bullet's.
namespace physx::detail
{

inline btVector3 ToBullet( const PxVec3& v )
{
    return { v.x, v.y, v.z };
}

inline btTransform ToBullet( const PxTransform& pose )
{
    return btTransform( btQuaternion( pose.q.x, pose.q.y, pose.q.z, pose.q.w ), ToBullet( pose.p ) );
}

inline PxVec3 FromBullet( const btVector3& v )
{
    return { v.x(), v.y(), v.z() };
}

inline PxTransform FromBullet( const btTransform& pose )
{
    const btQuaternion q = pose.getRotation();
    return { FromBullet( pose.getOrigin() ), { q.x(), q.y(), q.z(), q.w() } };
}

} // namespace physx::detail
