#include "PxTriangleMesh.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <stdexcept>

#include <btBulletCollisionCommon.h>

namespace physx
{

namespace
{

/// The start of the cooked bytes. Vertices, triangles and tree nodes follow.
struct Header
{
    std::array<char, 4> magic = { 'V', 'T', 'R', 'I' };
    std::uint32_t version = 1;
    std::uint32_t vertexCount = 0;
    std::uint32_t triangleCount = 0;
    std::uint32_t nodeCount = 0;
    std::uint32_t checksum = 0; ///< of all that follows it
    PxVec3 treeMin{};
    PxVec3 treeMax{};
    PxVec3 treeSteps{}; ///< the tree's own units in one unit of the mesh
};

constexpr std::size_t ChecksumEnd = offsetof( Header, checksum ) + sizeof( Header::checksum );

// The tree has 21 bits for the index of a triangle.
constexpr std::size_t MaxTriangles = 1 << 21;

std::uint32_t Checksum( std::span<const char> bytes )
{
    std::uint32_t hash = 0x811C9DC5;
    for ( char byte : bytes )
        hash = ( hash ^ std::uint8_t( byte ) ) * 16777619;
    return hash;
}

PxVec3 ToArray( const btVector3& v )
{
    return { v.x(), v.y(), v.z() };
}

btVector3 ToVector( const PxVec3& v )
{
    return { v[0], v[1], v[2] };
}

/// Whether the corners lie on one line, as far as their numbers can tell.
bool IsDegenerate( const PxVec3& a, const PxVec3& b, const PxVec3& c )
{
    std::array<double, 3> u, v;
    for ( int i = 0; i < 3; ++i )
    {
        u[i] = double( b[i] ) - a[i];
        v[i] = double( c[i] ) - a[i];
    }
    const double area =
        std::hypot( u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0] );
    const double length = std::max( std::hypot( u[0], u[1], u[2] ), std::hypot( v[0], v[1], v[2] ) );
    return !( area > length * length * 1e-6 );
}

/// The search tree, with access to what is stored of it.
class Tree : public btOptimizedBvh
{
public:
    void Save( Header& header ) const
    {
        header.nodeCount = std::uint32_t( m_curNodeIndex );
        header.treeMin = ToArray( m_bvhAabbMin );
        header.treeMax = ToArray( m_bvhAabbMax );
        header.treeSteps = ToArray( m_bvhQuantization );
    }

    /// Answers false when the nodes would lead a search astray.
    bool Load( const Header& header, const char* nodes )
    {
        m_bvhAabbMin = ToVector( header.treeMin );
        m_bvhAabbMax = ToVector( header.treeMax );
        m_bvhQuantization = ToVector( header.treeSteps );
        m_useQuantization = true;
        m_curNodeIndex = int( header.nodeCount );
        m_quantizedContiguousNodes.resize( m_curNodeIndex );
        std::memcpy( &m_quantizedContiguousNodes[0], nodes, header.nodeCount * sizeof( btQuantizedBvhNode ) );
        for ( int i = 0; i < m_curNodeIndex; ++i )
        {
            // A triangle, or the negated number of nodes to skip when the search does not enter here.
            const std::int64_t link = m_quantizedContiguousNodes[i].m_escapeIndexOrTriangleIndex;
            if ( link >= std::int64_t( header.triangleCount ) || -link > m_curNodeIndex - i )
                return false;
        }
        return true;
    }
};

void Append( std::vector<char>& out, const void* data, std::size_t size )
{
    const char* bytes = static_cast<const char*>( data );
    out.insert( out.end(), bytes, bytes + size );
}

} // namespace

struct PxTriangleMesh::Parts
{
    Parts( std::vector<PxVec3> vertexList, std::vector<PxTriangle> triangleList )
        : vertices( std::move( vertexList ) )
        , triangles( std::move( triangleList ) )
        , arrays( int( triangles.size() ), reinterpret_cast<int*>( triangles.data() ), sizeof( PxTriangle ),
              int( vertices.size() ), vertices[0].data(), sizeof( PxVec3 ) )
    {
    }

    std::vector<PxVec3> vertices;
    std::vector<PxTriangle> triangles;
    btTriangleIndexVertexArray arrays;
    Tree tree;
    std::unique_ptr<btBvhTriangleMeshShape> shape;
};

PxTriangleMesh::PxTriangleMesh( std::unique_ptr<Parts> parts )
    : m_parts( std::move( parts ) )
{
}

PxTriangleMesh::~PxTriangleMesh() = default;

std::span<const PxVec3> PxTriangleMesh::getVertices() const
{
    return m_parts->vertices;
}

std::span<const PxTriangle> PxTriangleMesh::getTriangles() const
{
    return m_parts->triangles;
}

btBvhTriangleMeshShape& PxTriangleMesh::getShape() const
{
    return *m_parts->shape;
}

std::vector<char> cookTriangleMesh( std::span<const PxVec3> points, std::span<const PxTriangle> triangles )
{
    std::vector<PxVec3> vertices;
    std::vector<PxTriangle> kept;
    std::map<PxVec3, std::uint32_t> indices;
    for ( const PxTriangle& triangle : triangles )
    {
        const PxVec3 &a = points[triangle[0]], &b = points[triangle[1]], &c = points[triangle[2]];
        if ( IsDegenerate( a, b, c ) )
            continue;
        PxTriangle& out = kept.emplace_back();
        for ( int i = 0; i < 3; ++i )
        {
            const PxVec3& point = points[triangle[i]];
            const auto [entry, isNew] = indices.try_emplace( point, std::uint32_t( vertices.size() ) );
            if ( isNew )
                vertices.push_back( point );
            out[i] = entry->second;
        }
    }
    if ( kept.empty() )
        throw std::runtime_error( "it has no triangles with an area" );
    if ( kept.size() > MaxTriangles )
        throw std::runtime_error( "it has more than " + std::to_string( MaxTriangles ) + " triangles" );

    btVector3 min = ToVector( vertices[0] ), max = min;
    for ( const PxVec3& vertex : vertices )
    {
        min.setMin( ToVector( vertex ) );
        max.setMax( ToVector( vertex ) );
    }
    PxTriangleMesh::Parts parts( std::move( vertices ), std::move( kept ) );
    parts.tree.build( &parts.arrays, true, min, max );

    Header header;
    header.vertexCount = std::uint32_t( parts.vertices.size() );
    header.triangleCount = std::uint32_t( parts.triangles.size() );
    parts.tree.Save( header );
    std::vector<char> out;
    Append( out, &header, sizeof( header ) );
    Append( out, parts.vertices.data(), parts.vertices.size() * sizeof( PxVec3 ) );
    Append( out, parts.triangles.data(), parts.triangles.size() * sizeof( PxTriangle ) );
    Append( out, &parts.tree.getQuantizedNodeArray()[0], header.nodeCount * sizeof( btQuantizedBvhNode ) );
    header.checksum = Checksum( std::span( out ).subspan( ChecksumEnd ) );
    std::memcpy( out.data(), &header, sizeof( header ) );
    return out;
}

std::unique_ptr<PxTriangleMesh> createTriangleMesh( std::span<const char> cooked )
{
    Header header;
    if ( cooked.size() < sizeof( header ) )
        return nullptr;
    std::memcpy( &header, cooked.data(), sizeof( header ) );
    const std::uint64_t vertexBytes = std::uint64_t( header.vertexCount ) * sizeof( PxVec3 );
    const std::uint64_t triangleBytes = std::uint64_t( header.triangleCount ) * sizeof( PxTriangle );
    const std::uint64_t nodeBytes = std::uint64_t( header.nodeCount ) * sizeof( btQuantizedBvhNode );
    if ( header.magic != Header().magic || header.version != Header().version || header.vertexCount == 0 ||
         header.triangleCount == 0 || header.triangleCount > MaxTriangles || header.nodeCount == 0 ||
         cooked.size() != sizeof( header ) + vertexBytes + triangleBytes + nodeBytes ||
         header.checksum != Checksum( cooked.subspan( ChecksumEnd ) ) )
        return nullptr;

    std::vector<PxVec3> vertices( header.vertexCount );
    std::vector<PxTriangle> triangles( header.triangleCount );
    const char* data = cooked.data() + sizeof( header );
    std::memcpy( vertices.data(), data, vertexBytes );
    std::memcpy( triangles.data(), data + vertexBytes, triangleBytes );
    for ( const PxTriangle& triangle : triangles )
        if ( std::ranges::max( triangle ) >= header.vertexCount )
            return nullptr;

    auto parts = std::make_unique<PxTriangleMesh::Parts>( std::move( vertices ), std::move( triangles ) );
    if ( !parts->tree.Load( header, data + vertexBytes + triangleBytes ) )
        return nullptr;
    parts->shape = std::make_unique<btBvhTriangleMeshShape>( &parts->arrays, true, false );
    parts->shape->setOptimizedBvh( &parts->tree );
    return std::make_unique<PxTriangleMesh>( std::move( parts ) );
}

} // namespace physx
