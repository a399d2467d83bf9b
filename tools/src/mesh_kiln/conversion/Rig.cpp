#include "Rig.h"

#include <algorithm>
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

Rig::Rig( const PlacedScene& scene, std::uint32_t node, bool removeIdleBones )
    : m_scene( scene )
{
    const std::vector<bool> isBone = ChooseBones( node, removeIdleBones );

    std::map<std::uint32_t, Ogre::Affine3> bindings;
    for ( std::uint32_t mesh : scene.nodes[node].meshes )
        for ( const Fbx::Mesh::Binding& binding : scene.meshes[mesh].bindings )
            if ( const Ogre::Affine3 seen = ToAffine( binding.placement ); seen.determinant() != 0 )
                bindings[binding.node] = scene.places[node] * seen.inverse();
    // The scene can show another pose than that. What was bound to nothing went along with the node above, but for
    // the mesh itself, whose vertices stand as in the scene.
    std::vector<Ogre::Affine3> boundPlaces = scene.places;
    for ( std::uint32_t i = 0; i < boundPlaces.size(); ++i )
        if ( const auto binding = bindings.find( i ); binding != bindings.end() )
            boundPlaces[i] = binding->second;
        else if ( const auto above = scene.FindAbove( i ); above && i != node )
            boundPlaces[i] = scene.GetPlace( i, boundPlaces[*above] );

    m_bones.reserve( std::size_t( std::ranges::count( isBone, true ) ) );
    for ( std::uint32_t i = 0; i < isBone.size(); ++i )
    {
        if ( !isBone[i] )
            continue;
        Bone bone{ .node = i, .path = { i }, .binding = boundPlaces[i] };
        std::optional<std::uint32_t> above = scene.FindAbove( i );
        for ( ; above && !isBone[*above]; above = scene.FindAbove( *above ) )
            bone.path.insert( bone.path.begin(), *above );
        for ( std::uint32_t part : bone.path )
            scene.GetPlace( part, Ogre::Affine3::IDENTITY,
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
    std::vector<Bone*> order;
    std::vector<std::string> names;
    for ( const bool isBound : { true, false } )
        for ( Bone& bone : m_bones )
            if ( bindings.contains( bone.node ) == isBound )
            {
                order.push_back( &bone );
                names.push_back( scene.nodes[bone.node].name );
            }
    names = MakeUnique( std::move( names ) );
    for ( std::size_t i = 0; i < order.size(); ++i )
        order[i]->name = std::move( names[i] );
}

std::vector<bool> Rig::FindMovingNodes( std::uint32_t node ) const
{
    std::vector<bool> out( m_scene.nodes.size() );
    for ( std::uint32_t index : m_scene.nodes[node].meshes )
        for ( const std::array<Fbx::Influence, 4>& influences : m_scene.meshes[index].influences )
        {
            for ( const Fbx::Influence& influence : influences )
                if ( influence.weight > 0 )
                    out[influence.node] = true;
            // What no bone moves goes with the mesh's own node.
            if ( influences[0].weight == 0 )
                out[node] = true;
        }
    return out;
}

std::vector<bool> Rig::ChooseBones( std::uint32_t node, bool removeIdleBones ) const
{
    const std::vector<Fbx::Node>& nodes = m_scene.nodes;
    const std::vector<bool> moving = FindMovingNodes( node );
    std::vector<bool> out = moving;
    if ( !removeIdleBones )
        for ( std::uint32_t index : nodes[node].meshes )
            for ( const Fbx::Mesh::Binding& binding : m_scene.meshes[index].bindings )
                out[binding.node] = true;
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

    const auto count = std::ranges::count( out, true ), least = std::ranges::count( moving, true );
    if ( count <= OGRE_MAX_NUM_BONES )
        return out;
    // What the joints in between do stands in the paths of those below them.
    if ( removeIdleBones && least <= OGRE_MAX_NUM_BONES )
        return moving;
    std::string reason = "its skeleton has " + std::to_string( removeIdleBones ? least : count ) +
                         " bones; at most " + std::to_string( OGRE_MAX_NUM_BONES ) + " are possible";
    if ( least <= OGRE_MAX_NUM_BONES )
        reason += ". The switch removeBonesWithNoInfualnce leaves out those that move nothing";
    throw std::runtime_error( reason );
}

Pose Rig::GetPoseInModel( const Bone& bone, const Ogre::Affine3& place )
{
    if ( bone.binding.determinant() == 0 || place.determinant() == 0 )
        return Decompose( place );
    const Ogre::Matrix3 change = ( place * bone.binding.inverse() ).linear();
    const Ogre::Matrix3 turn = GetTurn( change ), stretch = turn.transpose() * change;
    const Pose binding = Decompose( bone.binding );
    return { place.getTrans(), Ogre::Quaternion( turn ) * binding.rotation,
        Ogre::Vector3( stretch[0][0], stretch[1][1], stretch[2][2] ) * binding.scale };
}

Pose Rig::GetBindingPose( const Bone& bone ) const
{
    if ( !bone.parent || bone.parent->binding.determinant() == 0 )
        return Decompose( bone.binding );
    const Ogre::Affine3& above = bone.parent->binding;
    return KeepsShape( above ) ? Decompose( above.inverse() * bone.binding )
                               : GetPoseBelow( Decompose( above ), Decompose( bone.binding ) );
}

Ogre::Affine3 Rig::GetPlace(
    const Bone& bone, Ogre::Affine3 above, const Tracks& tracks, double seconds ) const
{
    const auto placeStep = [&]( std::uint32_t step )
    {
        const auto track = tracks.find( step );
        if ( track == tracks.end() )
            return ToAffine( m_scene.nodes[step].placement );
        Pose pose = GetPoseAt( *track->second, seconds );
        // A scale of 0, which hides a bone, would lose the rotation.
        for ( int axis = 0; axis < 3; ++axis )
            if ( pose.scale[axis] == 0 )
                pose.scale[axis] = 1e-6f;
        return Ogre::Affine3( pose.position, pose.rotation, pose.scale );
    };
    for ( std::uint32_t node : bone.path )
        above = m_scene.GetPlace( node, above, placeStep );
    return above;
}

Ogre::Affine3 Rig::GetPlace( const Bone& bone, const Tracks& tracks, double seconds ) const
{
    return GetPlace(
        bone, bone.parent ? GetPlace( *bone.parent, tracks, seconds ) : m_scene.axisTurn, tracks, seconds );
}

std::vector<Rig::Motion> Rig::GetMotions( const Tracks& tracks ) const
{
    const auto keepsShape = []( const Fbx::Pose& pose )
    {
        return KeepsShape(
            { Ogre::Vector3::ZERO, Ogre::Quaternion::IDENTITY, Ogre::Vector3( pose.scale.data() ) } );
    };
    std::vector<Motion> out;
    out.reserve( m_bones.size() );
    for ( const Bone& bone : m_bones )
    {
        Motion& motion = out.emplace_back();
        motion.isStretched = !KeepsShape( bone.binding );
        for ( std::uint32_t node : bone.movers )
            if ( const auto track = tracks.find( node ); track != tracks.end() )
            {
                const auto& [moved, times, poses] = *track->second;
                motion.times.insert( times.begin(), times.end() );
                motion.isStretched |= !std::ranges::all_of( poses, keepsShape );
            }
            else
                motion.isStretched |= !KeepsShape( ToAffine( m_scene.nodes[node].placement ) );
        if ( !bone.parent )
            continue;
        if ( const Motion& above = out[m_indices.at( bone.parent->node )]; above.isStretched )
        {
            motion.isStretched = true;
            motion.times.insert( above.times.begin(), above.times.end() );
        }
    }
    return out;
}

Pose Rig::GetPose( const Bone& bone, const Tracks& tracks, double seconds, bool isStretched ) const
{
    if ( !isStretched )
        return Decompose(
            GetPlace( bone, bone.parent ? Ogre::Affine3::IDENTITY : m_scene.axisTurn, tracks, seconds ) );
    const Pose own = GetPoseInModel( bone, GetPlace( bone, tracks, seconds ) );
    if ( !bone.parent )
        return own;
    return GetPoseBelow( GetPoseInModel( *bone.parent, GetPlace( *bone.parent, tracks, seconds ) ), own );
}

bool Rig::HasTrack( const Fbx::Animation& animation, bool ( *isMeant )( const Fbx::Track& track ) ) const
{
    return std::ranges::any_of( animation.tracks,
        [&]( const Fbx::Track& track )
        {
            return isMeant( track ) &&
                   std::ranges::any_of( m_bones, [&]( const Bone& bone )
                       { return std::ranges::find( bone.movers, track.node ) != bone.movers.end(); } );
        } );
}

/// Some programs put the name of the rig before that of an animation, and the layer's behind it:
/// "rig|walk|BaseLayer.001".
static std::string GetClipName( const std::string& name )
{
    constexpr std::string_view Layers[] = { "BaseLayer", "Base Layer", "Layer0" };
    auto parts = Vorl::SplitStringAnyOf( name, "|", true );
    const auto isLayer = [&]( std::string_view part )
    { return std::ranges::find( Layers, part.substr( 0, part.find( '.' ) ) ) != std::end( Layers ); };
    if ( parts.size() > 1 && isLayer( parts.back() ) )
        parts.pop_back();
    return parts.empty() ? "animation" : std::string( parts.back() );
}

void Rig::AddAnimation(
    Ogre::Skeleton& skeleton, const std::string& name, const Fbx::Animation& animation ) const
{
    Tracks tracks;
    for ( const Fbx::Track& track : animation.tracks )
        tracks[track.node] = &track;
    std::vector<Motion> motions = GetMotions( tracks );
    Ogre::Animation& out = *skeleton.createAnimation( name, Ogre::Real( animation.seconds ) );
    for ( std::uint16_t index = 0; index < m_bones.size(); ++index )
    {
        const Bone& bone = m_bones[index];
        auto& [times, isStretched] = motions[index];
        const Pose binding = GetBindingPose( bone );
        // It can stand still and yet elsewhere than when it was bound.
        if ( times.empty() && IsNear( GetPose( bone, tracks, 0, isStretched ), binding ) )
            continue;
        times.insert( 0 );
        // After its last key the library would turn back to the first one.
        if ( times.size() > 1 && *times.rbegin() < animation.seconds - 1e-4 )
            times.insert( animation.seconds );

        AddTimesOfCurves(
            times, [&]( double seconds ) { return GetPose( bone, tracks, seconds, isStretched ); } );

        Ogre::NodeAnimationTrack& track = *out.createNodeTrack( index, skeleton.getBone( index ) );
        for ( double seconds : times )
        {
            const Pose pose = GetPose( bone, tracks, seconds, isStretched );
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

    // The others belong to skeletons of their own, where they may have the same names.
    std::vector<const Fbx::Animation*> animations;
    for ( const Fbx::Animation& animation : m_scene.animations )
        if ( HasTrack( animation, []( const Fbx::Track& ) { return true; } ) )
            animations.push_back( &animation );
    // Some programs write into each animation how all other characters stand: what moves has its name first.
    const auto moves = []( const Fbx::Track& track )
    { return std::ranges::adjacent_find( track.poses, std::not_equal_to() ) != track.poses.end(); };
    std::ranges::stable_partition(
        animations, [&]( const Fbx::Animation* animation ) { return HasTrack( *animation, moves ); } );

    std::vector<std::string> names;
    for ( const Fbx::Animation* const animation : animations )
        names.push_back( GetClipName( animation->name ) );
    names = MakeUnique( std::move( names ) );
    for ( std::size_t i = 0; i < names.size(); ++i )
        AddAnimation( *out, names[i], *animations[i] );
    return out;
}

} // namespace MeshKiln
