#include "Pose.h"

#include <algorithm>
#include <cmath>

namespace MeshKiln
{

namespace
{

Ogre::Vector3 ToVector( const Fbx::Vector3& v )
{
    return { v[0], v[1], v[2] };
}

Ogre::Quaternion ToQuaternion( const Fbx::Vector4& q )
{
    return { q[0], q[1], q[2], q[3] };
}

} // namespace

Pose Decompose( const Ogre::Affine3& place )
{
    Pose out{ place.getTrans(), Ogre::Quaternion::IDENTITY, Ogre::Vector3::ZERO };
    // What has no size has no rotation either.
    if ( place.determinant() != 0 )
        place.decomposition( out.position, out.scale, out.rotation );
    return out;
}

Pose GetPoseBelow( const Pose& parent, const Pose& own )
{
    const Ogre::Quaternion back = parent.rotation.Inverse();
    Pose out{ back * ( own.position - parent.position ), back * own.rotation, own.scale };
    for ( int axis = 0; axis < 3; ++axis )
        if ( parent.scale[axis] != 0 )
        {
            out.position[axis] /= parent.scale[axis];
            out.scale[axis] /= parent.scale[axis];
        }
    return out;
}

Pose Interpolate( const Pose& a, const Pose& b, float part )
{
    return { a.position + ( b.position - a.position ) * part,
        Ogre::Quaternion::Slerp( part, a.rotation, b.rotation, true ),
        a.scale + ( b.scale - a.scale ) * part };
}

Pose GetPoseAt( const Fbx::Track& track, double seconds )
{
    const auto get = [&]( std::size_t key ) -> Pose
    {
        const Fbx::Pose& pose = track.poses[key];
        return { ToVector( pose.position ), ToQuaternion( pose.rotation ), ToVector( pose.scale ) };
    };
    const std::size_t next =
        std::size_t( std::ranges::lower_bound( track.seconds, seconds ) - track.seconds.begin() );
    if ( next == 0 || next == track.seconds.size() )
        return get( next == 0 ? 0 : next - 1 );
    const double start = track.seconds[next - 1];
    return Interpolate(
        get( next - 1 ), get( next ), float( ( seconds - start ) / ( track.seconds[next] - start ) ) );
}

bool IsNear( const Pose& a, const Pose& b )
{
    const Ogre::Real size = 1 + a.position.length();
    return a.position.positionEquals( b.position, size * 1e-4f ) &&
           a.scale.positionEquals( b.scale, 1e-4f ) && a.rotation.equals( b.rotation, Ogre::Radian( 1e-3f ) );
}

Ogre::Matrix3 GetTurn( const Ogre::Matrix3& linear )
{
    const Ogre::Real determinant = linear.determinant();
    Ogre::Matrix3 out = linear * ( 1 / std::cbrt( determinant ) );
    // Between a matrix and its inverse, turned over, lies one that is closer to a rotation.
    for ( int i = 0; i < 30; ++i )
        out = ( out + out.inverse().transpose() ) * 0.5f;
    return out;
}

void AddTimesOfCurves( std::set<double>& times, const std::function<Pose( double )>& getPose )
{
    const auto isPlayedRight = [&]( double start, double end )
    {
        const Pose from = getPose( start ), to = getPose( end );
        const auto getTurn = [&]( float part )
        { return Ogre::Quaternion::nlerp( part, from.rotation, to.rotation, true ); };
        // Half-way it has turned by half. What turns far is behind before, and ahead later.
        constexpr float Quarter = 0.25f, Unseen = 0.01f;
        return IsNear( getPose( ( start + end ) / 2 ), Interpolate( from, to, 0.5f ) ) &&
               getPose( start + ( end - start ) * Quarter )
                   .rotation.equals( getTurn( Quarter ), Ogre::Radian( Unseen ) );
    };
    const std::vector<double> keys( times.begin(), times.end() );
    for ( std::size_t i = 1; i < keys.size(); ++i )
    {
        // What has a key in each frame is as exact as it was meant.
        const double shortest = std::max( 0.05, ( keys[i] - keys[i - 1] ) / 64 );
        for ( double start = keys[i - 1]; start < keys[i]; )
        {
            const double end = *times.upper_bound( start );
            if ( end - start <= shortest || isPlayedRight( start, end ) )
                start = end;
            else
                times.insert( ( start + end ) / 2 );
        }
    }
}

} // namespace MeshKiln
