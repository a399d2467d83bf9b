#include "Rig.h"

#include <algorithm>
#include <set>
#include <stdexcept>

#include <OgreAnimation.h>
#include <OgreAnimationTrack.h>
#include <OgreBone.h>
#include <OgreKeyFrame.h>
#include <OgreSkeleton.h>
#include <OgreSkeletonManager.h>
#include <vorl/base/SplitString.h>

#include "UniqueNames.h"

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

Fbx::Pose Interpolate( const Fbx::Track& track, double seconds )
{
    const std::size_t next =
        std::size_t( std::ranges::lower_bound( track.seconds, seconds ) - track.seconds.begin() );
    if ( next == 0 || next == track.seconds.size() )
        return track.poses[next == 0 ? 0 : next - 1];
    const double start = track.seconds[next - 1];
    const float part = float( ( seconds - start ) / ( track.seconds[next] - start ) );
    const Fbx::Pose &a = track.poses[next - 1], &b = track.poses[next];
    const auto mix = [&]( const Fbx::Vector3& from, const Fbx::Vector3& to )
    {
        Fbx::Vector3 out;
        for ( int i = 0; i < 3; ++i )
            out[i] = from[i] + ( to[i] - from[i] ) * part;
        return out;
    };
    const Ogre::Quaternion r =
        Ogre::Quaternion::Slerp( part, ToQuaternion( a.rotation ), ToQuaternion( b.rotation ), true );
    return { mix( a.position, b.position ), { r.w, r.x, r.y, r.z }, mix( a.scale, b.scale ) };
}

} // namespace

Rig::Rig( const PlacedScene& scene, std::uint32_t node, bool removeIdleBones )
    : m_scene( scene )
{
    const std::vector<bool> isBone = ChooseBones( node, removeIdleBones );
    const auto count = std::size_t( std::ranges::count( isBone, true ) );
    if ( count > OGRE_MAX_NUM_BONES )
        throw std::runtime_error( "its skeleton has " + std::to_string( count ) + " bones; at most " +
                                  std::to_string( OGRE_MAX_NUM_BONES ) + " are possible" );

    std::map<std::uint32_t, Ogre::Affine3> bindings;
    for ( std::uint32_t mesh : scene.nodes[node].meshes )
        for ( const Fbx::Mesh::Binding& binding : scene.meshes[mesh].bindings )
            if ( const Ogre::Affine3 seen = ToAffine( binding.placement ); seen.determinant() != 0 )
                bindings[binding.node] = scene.places[node] * seen.inverse();

    m_bones.reserve( count );
    for ( std::uint32_t i = 0; i < isBone.size(); ++i )
    {
        if ( !isBone[i] )
            continue;
        Bone bone{ .node = i, .path = { i }, .binding = scene.places[i] };
        if ( const auto binding = bindings.find( i ); binding != bindings.end() )
            bone.binding = binding->second;
        std::optional<std::uint32_t> above = scene.FindAbove( i );
        for ( ; above && !isBone[*above]; above = scene.FindAbove( *above ) )
            bone.path.insert( bone.path.begin(), *above );
        for ( std::uint32_t part : bone.path )
            scene.GetPlace( part,
                [&]( std::uint32_t step )
                {
                    bone.movers.push_back( step );
                    return Ogre::Affine3::IDENTITY;
                } );
        if ( above )
            bone.parent = &m_bones[m_indices.at( *above )];
        m_indices[i] = std::uint16_t( m_bones.size() );
        m_bones.push_back( std::move( bone ) );
    }

    // The bones that the mesh was bound to keep their names. The ends of limbs often share one.
    UniqueNames names;
    for ( const bool isBound : { true, false } )
        for ( Bone& bone : m_bones )
            if ( bindings.contains( bone.node ) == isBound )
                bone.name = names.Take( scene.nodes[bone.node].name );
}

std::vector<bool> Rig::ChooseBones( std::uint32_t node, bool removeIdleBones ) const
{
    const std::vector<Fbx::Node>& nodes = m_scene.nodes;
    std::vector<bool> out( nodes.size() );
    for ( std::uint32_t index : nodes[node].meshes )
    {
        const Fbx::Mesh& mesh = m_scene.meshes[index];
        for ( const std::array<Fbx::Influence, 4>& influences : mesh.influences )
        {
            for ( const Fbx::Influence& influence : influences )
                if ( influence.weight > 0 )
                    out[influence.node] = true;
            // What no bone moves goes with the mesh's own node.
            if ( influences[0].weight == 0 )
                out[node] = true;
        }
        if ( !removeIdleBones )
            for ( const Fbx::Mesh::Binding& binding : mesh.bindings )
                out[binding.node] = true;
    }
    for ( std::uint32_t i = std::uint32_t( nodes.size() ); i-- > 0; )
        for ( std::optional<std::uint32_t> above = nodes[i].parent; out[i] && above;
              above = nodes[*above].parent )
            if ( nodes[*above].joint )
                out[*above] = true;
    if ( !removeIdleBones )
    {
        // The joints below the bones too: the ends of limbs, and what things are attached to.
        std::vector<bool> isBelow = out;
        for ( std::uint32_t i = 1; i < nodes.size(); ++i )
        {
            isBelow[i] = isBelow[i] || isBelow[*nodes[i].parent];
            out[i] = out[i] || ( isBelow[i] && nodes[i].joint );
        }
    }
    return out;
}

Rig::Pose Rig::Decompose( const Ogre::Affine3& place )
{
    Pose out{ place.getTrans(), Ogre::Quaternion::IDENTITY, Ogre::Vector3::ZERO };
    // What has no size has no rotation either.
    if ( place.determinant() != 0 )
        place.decomposition( out.position, out.scale, out.rotation );
    return out;
}

Rig::Pose Rig::GetBindingPose( const Bone& bone ) const
{
    return Decompose( bone.parent && bone.parent->binding.determinant() != 0
                          ? bone.parent->binding.inverse() * bone.binding
                          : bone.binding );
}

Rig::Pose Rig::GetPose( const Bone& bone, const Tracks& tracks, double seconds ) const
{
    const auto placeStep = [&]( std::uint32_t step )
    {
        const auto track = tracks.find( step );
        if ( track == tracks.end() )
            return ToAffine( m_scene.nodes[step].placement );
        Fbx::Pose pose = Interpolate( *track->second, seconds );
        // A scale of 0, which hides a bone, would lose the rotation.
        for ( float& scale : pose.scale )
            scale = scale == 0 ? 1e-6f : scale;
        return Ogre::Affine3(
            ToVector( pose.position ), ToQuaternion( pose.rotation ), ToVector( pose.scale ) );
    };
    Ogre::Affine3 place = bone.parent ? Ogre::Affine3::IDENTITY : m_scene.axisTurn;
    for ( std::uint32_t node : bone.path )
        place = place * m_scene.GetPlace( node, placeStep );
    return Decompose( place );
}

bool Rig::IsNear( const Pose& a, const Pose& b )
{
    const Ogre::Real size = 1 + a.position.length();
    return a.position.positionEquals( b.position, size * 1e-4f ) &&
           a.scale.positionEquals( b.scale, 1e-4f ) && a.rotation.equals( b.rotation, Ogre::Radian( 1e-3f ) );
}

void Rig::AddAnimation(
    Ogre::Skeleton& skeleton, const std::string& name, const Fbx::Animation& animation ) const
{
    Tracks tracks;
    for ( const Fbx::Track& track : animation.tracks )
        tracks[track.node] = &track;
    const auto isMoved = [&]( const Bone& bone ) {
        return std::ranges::any_of(
            bone.movers, [&]( std::uint32_t node ) { return tracks.contains( node ); } );
    };
    if ( std::ranges::none_of( m_bones, isMoved ) )
        return;

    Ogre::Animation& out = *skeleton.createAnimation( name, Ogre::Real( animation.seconds ) );
    for ( std::uint16_t index = 0; index < m_bones.size(); ++index )
    {
        const Bone& bone = m_bones[index];
        const Pose binding = GetBindingPose( bone );
        std::set<double> times{ 0 };
        for ( std::uint32_t node : bone.movers )
            if ( const auto track = tracks.find( node ); track != tracks.end() )
                times.insert( track->second->seconds.begin(), track->second->seconds.end() );
        // It can stand still and yet elsewhere than when it was bound.
        if ( !isMoved( bone ) && IsNear( GetPose( bone, tracks, 0 ), binding ) )
            continue;
        // After its last key the library would turn back to the first one.
        if ( times.size() > 1 && *times.rbegin() < animation.seconds - 1e-4 )
            times.insert( animation.seconds );

        Ogre::NodeAnimationTrack& track = *out.createNodeTrack( index, skeleton.getBone( index ) );
        for ( double seconds : times )
        {
            const Pose pose = GetPose( bone, tracks, seconds );
            Ogre::TransformKeyFrame& key = *track.createNodeKeyFrame( Ogre::Real( seconds ) );
            key.setTranslate( pose.position - binding.position );
            key.setRotation( binding.rotation.Inverse() * pose.rotation );
            Ogre::Vector3 scale = pose.scale;
            for ( int axis = 0; axis < 3; ++axis )
                if ( binding.scale[axis] != 0 )
                    scale[axis] /= binding.scale[axis];
            key.setScale( scale );
        }
    }
}

Ogre::SkeletonPtr Rig::MakeSkeleton( const std::string& name ) const
{
    const auto out = std::make_shared<Ogre::Skeleton>(
        Ogre::SkeletonManager::getSingletonPtr(), name, 0, "General", true );
    out->load(); // only then it frees its parts
    for ( const Bone& bone : m_bones )
    {
        Ogre::Bone* added = out->createBone( bone.name, m_indices.at( bone.node ) );
        const Pose pose = GetBindingPose( bone );
        added->setPosition( pose.position );
        added->setOrientation( pose.rotation );
        added->setScale( pose.scale );
        if ( bone.parent )
            out->getBone( m_indices.at( bone.parent->node ) )->addChild( added );
    }
    out->setBindingPose();

    UniqueNames names;
    for ( const Fbx::Animation& animation : m_scene.animations )
    {
        // Some programs put the name of the rig before that of the animation: "rig|walk".
        const auto parts = Vorl::SplitStringAnyOf( animation.name, "|", true );
        AddAnimation(
            *out, names.Take( std::string( parts.empty() ? "animation" : parts.back() ) ), animation );
    }
    return out;
}

} // namespace MeshKiln
