#include "Nodes.h"

#include <algorithm>
#include <span>
#include <utility>

namespace Fbx
{

namespace
{

constexpr Matrix Identity{ 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1 };

// The parser places a node with pivots by a chain of helper nodes: "NODE_$AssimpFbx$_RotationPivot" and so on.
constexpr std::string_view StepMark = "_$AssimpFbx$_";

} // namespace

NodeReader::NodeReader(
    Scene& scene, NodeNames& names, const UniqueNodes& uniqueNodes, const aiScene& source )
    : m_scene( scene )
    , m_names( names )
    , m_uniqueNodes( uniqueNodes )
{
    for ( const aiAnimation* animation : std::span( source.mAnimations, source.mNumAnimations ) )
        for ( const aiNodeAnim* channel : std::span( animation->mChannels, animation->mNumChannels ) )
            if ( const auto name = View( channel->mNodeName ); name.find( StepMark ) != name.npos )
                if ( const std::size_t place = GetPlace( name ); place < std::size( Steps ) )
                    m_movedSteps[name.substr( 0, name.find( StepMark ) )][place] = name;
    Add( *source.mRootNode, std::nullopt, {}, {} );
}

aiQuaternion NodeReader::GetCorrection( const aiString& node ) const
{
    const auto found = m_postRotations.find( View( node ) );
    return found == m_postRotations.end() ? aiQuaternion() : found->second * found->second;
}

std::size_t NodeReader::GetPlace( std::string_view step )
{
    const std::size_t mark = step.find( StepMark );
    return mark == step.npos
               ? std::size( Steps )
               : std::size_t( std::ranges::find( Steps, step.substr( mark + StepMark.size() ) ) - Steps );
}

std::uint32_t NodeReader::AddNode( Node node, std::string_view name )
{
    const std::uint32_t index = std::uint32_t( m_scene.nodes.size() );
    if ( node.parent )
        m_names.Add( name, index );
    m_scene.nodes.push_back( std::move( node ) );
    return index;
}

void NodeReader::Add( const aiNode& source, std::optional<std::uint32_t> parent, const aiMatrix4x4& placement,
    const aiMatrix4x4& meshPlacement )
{
    const std::string_view name = View( source.mName );
    const std::size_t mark = name.find( StepMark );
    const bool isStep = mark != name.npos;
    const std::span children( source.mChildren, source.mNumChildren );
    if ( isStep && name.substr( mark + StepMark.size() ).starts_with( "Geometric" ) )
    {
        // These place the node's meshes, and a second helper takes it back for the nodes below.
        const bool isInverse = name.ends_with( "Inverse" );
        for ( const aiNode* child : children )
            Add( *child, parent, placement,
                isInverse ? aiMatrix4x4() : meshPlacement * source.mTransformation );
        return;
    }
    // Animations move most nodes as a whole, which then must not have steps.
    const auto moved = m_movedSteps.find( name.substr( 0, mark ) );
    if ( isStep && moved == m_movedSteps.end() )
    {
        if ( name.ends_with( "PostRotation" ) )
            m_postRotations[name.substr( 0, mark )] = aiQuaternion( aiMatrix3x3( source.mTransformation ) );
        for ( const aiNode* child : children )
            Add( *child, parent, placement * source.mTransformation, meshPlacement );
        return;
    }

    if ( moved != m_movedSteps.end() )
    {
        // The parser leaves out a helper that does nothing in the last animation, though an earlier one moves it.
        const std::size_t place = GetPlace( name );
        for ( std::size_t i = 0; i < place; ++i )
            if ( const auto missing = std::exchange( moved->second[i], {} ); !missing.empty() )
                parent = AddNode(
                    { .parent = parent, .placement = Identity, .meshPlacement = Identity, .step = true },
                    missing );
        if ( isStep && place < std::size( Steps ) )
            moved->second[place] = {};
    }

    bool isGroup = false;
    std::int32_t inheritance = 0;
    if ( source.mMetaData )
    {
        source.mMetaData->Get( "IsNull", isGroup );
        source.mMetaData->Get( "InheritType", inheritance );
    }
    const std::uint32_t index =
        AddNode( { .name = isStep ? std::string() : ToName( m_uniqueNodes.GetTrueName( name ) ),
                     .parent = parent,
                     .placement = ToMatrix( placement * source.mTransformation ),
                     .meshPlacement = isStep ? Identity : ToMatrix( meshPlacement ),
                     .meshes = { source.mMeshes, source.mMeshes + source.mNumMeshes },
                     .step = isStep,
                     .joint = !isStep && !isGroup && parent && source.mNumMeshes == 0,
                     .inheritance = inheritance >= 0 && inheritance <= 2 ? Inheritance( inheritance )
                                                                         : Inheritance::Whole },
            name );
    for ( const aiNode* child : children )
        Add( *child, index, {}, isStep ? meshPlacement : aiMatrix4x4() );
}

} // namespace Fbx
