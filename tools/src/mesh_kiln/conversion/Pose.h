#pragma once

#include <functional>
#include <set>

#include <OgreMatrix4.h>
#include <OgreQuaternion.h>
#include <platform/fbx/Fbx.h>

namespace MeshKiln
{

/// How a bone stands, as the engine has it: scaled, then turned, then moved.
struct Pose
{
    Ogre::Vector3 position;
    Ogre::Quaternion rotation;
    Ogre::Vector3 scale;
};

/// The pose that is closest to a place. What is slanted there is lost.
Pose Decompose( const Ogre::Affine3& place );

/// The pose of a bone relative to the one above it, when both are known in the model. The engine multiplies their
/// scales axis by axis.
Pose GetPoseBelow( const Pose& parent, const Pose& own );

Pose Interpolate( const Pose& a, const Pose& b, float part );
Pose GetPoseAt( const Fbx::Track& track, double seconds );

/// Whether nobody would see the difference.
bool IsNear( const Pose& a, const Pose& b );

/// The rotation in what also stretches.
Ogre::Matrix3 GetTurn( const Ogre::Matrix3& linear );

/// Between two keys the engine moves a bone straight ahead and blends how it is turned. One that turns far, or about
/// a point elsewhere, such as a pivot, needs more of them.
void AddTimesOfCurves( std::set<double>& times, const std::function<Pose( double )>& getPose );

} // namespace MeshKiln
