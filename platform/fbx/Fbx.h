#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

/// FBX scenes, binary or text, read from memory.
///
///     Fbx::Scene scene = Fbx::Import( bytes );
///     for ( const Fbx::Node& node : scene.nodes )
///         for ( std::uint32_t mesh : node.meshes )
///             Use( scene.meshes[mesh] );
///
/// Numbers are as the file has them: nothing is scaled, turned or mirrored.
namespace Fbx
{

using Vector2 = std::array<float, 2>;
using Vector3 = std::array<float, 3>;
using Vector4 = std::array<float, 4>;

/// Row after row. It places a point that stands as a column to its right.
using Matrix = std::array<float, 16>;

/// The share of a node in moving a vertex.
struct Influence
{
    std::uint32_t node;
    float weight;
};

/// Triangles of one material. Attributes that the file does not have are empty, but normals are always there.
struct Mesh
{
    /// Empty when the file gives the triangles no material.
    std::string material;

    std::vector<std::uint32_t> indices; ///< three for each triangle, against the clock when seen from outside
    std::vector<Vector3> positions;
    std::vector<Vector3> normals;
    std::vector<Vector4> tangents; ///< the fourth number is the side of the bitangent, 1 or -1
    std::vector<Vector4> colours;  ///< red, green, blue, alpha
    std::vector<std::vector<Vector2>> uvs;

    /// The nodes that move each vertex: the four strongest, strongest first, with weights that add up to 1. A
    /// vertex that no bone moves has weights of 0.
    std::vector<std::array<Influence, 4>> influences;

    /// Where the mesh's node stood when the mesh was bound to another one, seen from that.
    struct Binding
    {
        std::uint32_t node;
        Matrix placement;
    };

    std::vector<Binding> bindings;
};

/// How a node is scaled with the node above it. Its translation always is.
enum class Inheritance : std::uint8_t
{
    AxisByAxis, ///< each of its own axes as the same one above, however the two are turned
    Whole,      ///< as if it were drawn on the node above: it can become slanted
    None        ///< not at all, but still with the nodes further up
};

struct Node
{
    std::string name;
    std::optional<std::uint32_t> parent; ///< always an earlier node
    Matrix placement;                    ///< relative to the parent
    Matrix meshPlacement;                ///< of the meshes, relative to the node; the nodes below ignore it
    std::vector<std::uint32_t> meshes;   ///< the same mesh can be used by several nodes
    bool step;                           ///< only a part (a pivot, say) of the placement of the node below
    bool joint;                          ///< neither a mesh nor a plain group: the bones are among these
    Inheritance inheritance;
};

struct Pose
{
    Vector3 position;
    Vector4 rotation; ///< w, x, y, z
    Vector3 scale;

    bool operator==( const Pose& ) const = default;
};

/// How a node moves: between two keys straight ahead.
struct Track
{
    std::uint32_t node;
    std::vector<double> seconds;
    std::vector<Pose> poses;
};

struct Animation
{
    std::string name;
    double seconds; ///< its length, which can exceed the time of the last key
    std::vector<Track> tracks;
};

/// An axis of the file with its sign.
struct Axis
{
    int index = 0;
    int sign = 1;
};

struct Scene
{
    std::vector<Node> nodes;
    std::vector<Mesh> meshes;
    std::vector<Animation> animations;
    Axis right{ 0 }, up{ 1 }, front{ 2 };
    double unit = 1; ///< in centimetres
};

/// Reads a scene. Throws std::runtime_error with the reason when the bytes are no FBX scene. The parser
/// underneath is not safe on damaged files: it may crash or never return. Call this in a process that can be
/// spared.
Scene Import( std::span<const char> file );

} // namespace Fbx
