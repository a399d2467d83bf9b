#include "OwnMaterials.h"

#include <algorithm>
#include <map>

#include "MaterialNames.h"
#include "Objects.h"

namespace Fbx
{

namespace
{

/// The materials of each node, in the order in which its meshes refer to them.
std::vector<std::vector<std::string>> ReadMaterials( std::size_t nodeCount, std::string& file,
    const std::function<std::optional<std::uint32_t>( std::string_view )>& findNode )
{
    std::map<std::int64_t, std::uint32_t> nodes;
    VisitObjects( file, "Model",
        [&]( std::int64_t id, const char* name, std::size_t size )
        {
            if ( const auto node = findNode( { name, size } ) )
                nodes[id] = *node;
        } );
    std::map<std::int64_t, std::string> materials;
    VisitObjects( file, "Material",
        [&]( std::int64_t id, const char* name, std::size_t size ) {
            materials[id] = ToMaterialName( { name, size } );
        } );

    std::vector<std::vector<std::string>> out( nodeCount );
    VisitConnections( file,
        [&]( std::int64_t child, std::int64_t parent, std::string_view )
        {
            const auto material = materials.find( child );
            const auto node = nodes.find( parent );
            if ( material != materials.end() && node != nodes.end() )
                out[node->second].push_back( material->second );
        } );
    return out;
}

} // namespace

void GiveOwnMaterials( Scene& scene, std::string& file,
    const std::function<std::optional<std::uint32_t>( std::string_view )>& findNode )
{
    std::vector<std::vector<std::string>> materials;
    std::vector<std::optional<std::uint32_t>> owners( scene.meshes.size() );
    std::map<std::pair<std::uint32_t, std::string>, std::uint32_t> copies;
    for ( std::uint32_t i = 0; i < scene.nodes.size(); ++i )
        for ( std::uint32_t& mesh : scene.nodes[i].meshes )
        {
            std::optional<std::uint32_t>& owner = owners[mesh];
            if ( !owner )
            {
                owner = i;
                continue;
            }
            if ( materials.empty() )
                materials = ReadMaterials( scene.nodes.size(), file, findNode );
            const std::vector<std::string>&theirs = materials[*owner], &own = materials[i];
            const std::string& material = scene.meshes[mesh].material;
            const auto place = std::size_t( std::ranges::find( theirs, material ) - theirs.begin() );
            // Where the first node has no materials, only a mesh in one piece tells which one it means.
            const bool isKnown =
                place < theirs.size() || ( theirs.empty() && scene.nodes[i].meshes.size() == 1 );
            if ( !isKnown || place >= own.size() || own[place] == material )
                continue;
            const auto [copy, isNew] =
                copies.try_emplace( { mesh, own[place] }, std::uint32_t( scene.meshes.size() ) );
            if ( isNew )
            {
                Mesh changed = scene.meshes[mesh];
                changed.material = own[place];
                scene.meshes.push_back( std::move( changed ) );
            }
            mesh = copy->second;
        }
}

} // namespace Fbx
