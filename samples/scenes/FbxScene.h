#pragma once

#include "FbxRecord.h"

#include <array>
#include <map>

namespace Samples
{

using Vector = std::array<double, 3>;
/// Column after column, as FBX stores it: the translation stands at 12 to 14.
using Matrix = std::array<double, 16>;

/// A scene put together object by object and written as an FBX file.
///
///     FbxScene scene;
///     auto node = scene.AddNode( "rock", 0, {}, "Mesh" );
///     scene.AddGeometry( node, MakeBox( { 1, 1, 1 } ) );
///     std::string file = scene.Write( FbxForm::Binary );
class FbxScene
{
public:
    /// Names an object of the scene. 0 is the scene itself.
    using Id = int64_t;

    struct Placement
    {
        Vector translation{};
        /// Degrees about x, then y, then z.
        Vector rotation{};
        Vector scaling{ 1, 1, 1 };
        /// Further vectors by their FBX names, for example "RotationPivot" or "GeometricTranslation".
        std::vector<std::pair<std::string, Vector>> more;
        /// How it is scaled with the node above it: 0 axis by axis, 1 as a whole, 2 not at all.
        int32_t inheritType = 0;
    };

    /// Polygons with values for each of their corners.
    struct Geometry
    {
        std::string name;
        std::vector<double> positions;
        /// Indices of positions. The last one of each polygon is stored as -1 - index.
        std::vector<int32_t> corners;
        std::vector<double> normals;
        /// One entry for each UV set: its name and two values for each corner.
        std::vector<std::pair<std::string, std::vector<double>>> uvs;
        /// Four values for each corner.
        std::vector<double> colours;
        /// For each polygon, the index of a material of the node. Empty: all have the first.
        std::vector<int32_t> materials;
        /// What normals, colours and UVs belong to, if not to corners, and which ones each has, if not in their order.
        std::string mapping = "ByPolygonVertex";
        std::vector<int32_t> index;
    };

    struct Cluster
    {
        Id bone;
        std::vector<int32_t> positions;
        std::vector<double> weights;
    };

    /// How one vector of a node ("Lcl Translation", "Lcl Rotation" or "Lcl Scaling") moves.
    struct Track
    {
        Id node;
        std::string property;
        std::vector<double> seconds;
        std::vector<Vector> values;
        /// How it gets from each key to the next, as the files say it, or one for all: straight ahead unless set.
        std::vector<int32_t> flags{ 4 };
        /// Four numbers that go with the flags: the slopes at both ends, for example.
        std::array<float, 4> numbers{};
    };

    /// `kind` is "Null", "Mesh" or "LimbNode" (a bone).
    Id AddNode( const std::string& name, Id parent, const Placement& placement, const std::string& kind );
    Id AddGeometry( Id node, const Geometry& geometry );
    /// `picture` is a path relative to the file, or empty.
    Id AddMaterial( Id node, const std::string& name, const std::string& picture = {},
        const std::string& shadingModel = "phong" );
    /// The sound that belongs to the scene's animations.
    void AddSoundTrack( const std::string& name );
    /// Binds the geometry to bones as they stand now.
    void AddSkin( Id geometry, Id meshNode, const std::vector<Cluster>& clusters );
    /// It lasts until the last key unless it is told when to stop.
    void AddAnimation(
        const std::string& name, const std::vector<Track>& tracks, double start = 0, double stop = 0 );
    /// Lets a second node use a geometry or material too.
    void Attach( Id child, Id parent );

    /// The axis that points up (0 to 2; 1 unless set) and the length of one unit in centimetres.
    int upAxis = 1;
    double unit = 1;

    std::string Write( FbxForm form ) const;

private:
    struct NodeEntry
    {
        Id parent;
        Placement placement;
    };

    FbxRecord& AddObject( const std::string& record, Id& id, const std::string& name, const std::string& type,
        const std::string& subtype );
    void Connect( Id child, Id parent, const std::string& property = {} );
    Matrix GlobalTransform( Id node ) const;

    std::vector<FbxRecord> m_objects;
    std::vector<FbxRecord> m_connections;
    std::map<Id, NodeEntry> m_nodes;
    Id m_lastId = 1000;
};

} // namespace Samples
