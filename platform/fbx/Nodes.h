#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "Objects.h"
#include "Parsed.h"
#include "UniqueNodes.h"

namespace Fbx
{

/// Finds nodes by name. Bones and tracks refer to them that way.
class NodeNames
{
public:
    void Add( std::string_view name, std::uint32_t node )
    {
        const auto [entry, isNew] = m_nodes.try_emplace( std::string( name ), node );
        if ( !isNew )
            entry->second.reset();
    }

    std::optional<std::uint32_t> FindIfUnique( std::string_view name ) const
    {
        const auto found = m_nodes.find( name );
        return found == m_nodes.end() ? std::nullopt : found->second;
    }

    std::uint32_t Find( const aiString& name ) const
    {
        const auto found = m_nodes.find( View( name ) );
        if ( found == m_nodes.end() )
            ThrowDamaged( "it moves a node that is missing" );
        if ( !found->second )
            throw std::runtime_error(
                "it moves one of several nodes named \"" + ToName( View( name ) ) + "\"" );
        return *found->second;
    }

private:
    /// Nothing where several have the name.
    std::map<std::string, std::optional<std::uint32_t>, std::less<>> m_nodes;
};

/// Reads the nodes of a scene.
class NodeReader
{
public:
    NodeReader( Scene& scene, NodeNames& names, const UniqueNodes& uniqueNodes, const aiScene& source );

    /// What the rotations of a track lack: where a node has a post-rotation, the parser adds it instead of taking
    /// it off.
    aiQuaternion GetCorrection( const aiString& node ) const;

private:
    /// The placements are those of the steps so far.
    void Add( const aiNode& source, std::optional<std::uint32_t> parent, const aiMatrix4x4& placement,
        const aiMatrix4x4& meshPlacement );

    /// The steps by which the parser places a node with pivots, in their order.
    static constexpr std::string_view Steps[] = { "Translation", "RotationOffset", "RotationPivot",
        "PreRotation", "Rotation", "PostRotation", "RotationPivotInverse", "ScalingOffset", "ScalingPivot",
        "Scaling", "ScalingPivotInverse" };

    static std::size_t GetPlace( std::string_view step );

    std::uint32_t AddNode( Node node, std::string_view name );

    Scene& m_scene;
    NodeNames& m_names;
    const UniqueNodes& m_uniqueNodes;
    /// By node, the names of the helpers that animations move, where their step has its place.
    std::map<std::string_view, std::array<std::string_view, std::size( Steps )>> m_movedSteps;
    std::map<std::string_view, aiQuaternion> m_postRotations;
};

} // namespace Fbx
