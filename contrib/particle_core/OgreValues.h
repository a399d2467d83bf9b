#pragma once

#include <OgreQuaternion.h>
#include <OgreVector.h>
#include <contrib/particle_core/ParticleData.h>

/// Places and turns on their way to and from the library's nodes.
namespace ParticleCore
{

inline Ogre::Vector3 toOgre( const Vector3& vector )
{
    return { vector.x, vector.y, vector.z };
}

inline Ogre::Quaternion toOgre( const Quaternion& turn )
{
    return { turn.w, turn.x, turn.y, turn.z };
}

inline Vector3 fromOgre( const Ogre::Vector3& vector )
{
    return { vector.x, vector.y, vector.z };
}

inline Quaternion fromOgre( const Ogre::Quaternion& turn )
{
    return { turn.w, turn.x, turn.y, turn.z };
}

} // namespace ParticleCore
