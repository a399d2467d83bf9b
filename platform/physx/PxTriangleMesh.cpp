#include "PxTriangleMesh.h"

#include "detail/BoxFinder.h"
#include "detail/Bullet.h"
#include "detail/Cooking.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <stdexcept>

#include <btBulletCollisionCommon.h>

namespace physx
{

using namespace detail;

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

// The tree has 21 bits for the index of a triangle.
constexpr std::size_t MaxTriangles = 1 << 21;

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
        header.treeMin = FromBullet( m_bvhAabbMin );
        header.treeMax = FromBullet( m_bvhAabbMax );
        header.treeSteps = FromBullet( m_bvhQuantization );
    }

    /// Answers false when the nodes would lead a search astray.
    bool Load( const Header& header, const char* nodes )
    {
        m_bvhAabbMin = ToBullet( header.treeMin );
        m_bvhAabbMax = ToBullet( header.treeMax );
        m_bvhQuantization = ToBullet( header.treeSteps );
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

    /// Visits the index of each triangle whose box is met by a box of these extents on its way.
    void Search( const PxVec3& from, const PxVec3& way, const PxVec3& extents, auto visit ) const
    {
        const PxVec3 steps = FromBullet( m_bvhQuantization ), rounding{ 1, 1, 1 };
        const BoxFinder finder( ( from - FromBullet( m_bvhAabbMin ) ).multiply( steps ),
            way.multiply( steps ), extents.multiply( steps ) + rounding );
        const auto toLanes = []( const unsigned short* corner )
        {
            using Shorts = unsigned short __attribute__( ( vector_size( 8 ) ) );
            using Ints = int __attribute__( ( vector_size( 16 ) ) );
            Shorts shorts; // the fourth is whatever follows in the node
            std::memcpy( &shorts, corner, sizeof( shorts ) );
            return __builtin_convertvector( __builtin_convertvector( shorts, Ints ), BoxFinder::Lanes );
        };
        const btQuantizedBvhNode* node = &m_quantizedContiguousNodes[0];
        for ( const btQuantizedBvhNode* const end = node + m_curNodeIndex; node < end; )
        {
            const int link = node->m_escapeIndexOrTriangleIndex;
            const bool isMet =
                finder.Meets( toLanes( node->m_quantizedAabbMin ), toLanes( node->m_quantizedAabbMax ), 1 );
            if ( isMet && link >= 0 )
                visit( link );
            node += isMet || link >= 0 ? 1 : -link;
        }
    }
};

} // namespace

struct PxTriangleMesh::Parts
{
    Parts( std::vector<PxVec3> vertexList, std::vector<PxTriangle> triangleList )
        : vertices( std::move( vertexList ) )
        , triangles( std::move( triangleList ) )
        , arrays( int( triangles.size() ), reinterpret_cast<int*>( triangles.data() ), sizeof( PxTriangle ),
              int( vertices.size() ), &vertices[0].x, sizeof( PxVec3 ) )
    {
        for ( const PxVec3& vertex : vertices )
            bounds.include( vertex );
    }

    void Search( const PxVec3& from, const PxVec3& way, const PxVec3& extents, PxTriangleVisitor visit ) const
    {
        tree.Search(
            from, way, extents, [&]( int index ) { visit( GetCorners( index ), std::uint32_t( index ) ); } );
    }

    PxCorners GetCorners( std::uint32_t triangle ) const
    {
        const auto [a, b, c] = triangles[triangle];
        return { vertices[a], vertices[b], vertices[c] };
    }

    /// Two triangles are neighbours if they alone share an edge, and run along it in opposite directions.
    void FindNeighbours()
    {
        struct Edge
        {
            std::uint32_t low, high; ///< vertices
            std::uint32_t triangle : 30, side : 2;
            bool isUpward;
        };

        std::vector<Edge> edges;
        edges.reserve( triangles.size() * 3 );
        for ( std::uint32_t triangle = 0; triangle < triangles.size(); ++triangle )
            for ( std::uint32_t side = 0; side < 3; ++side )
            {
                const std::uint32_t from = triangles[triangle][side],
                                    to = triangles[triangle][( side + 1 ) % 3];
                edges.push_back( { std::min( from, to ), std::max( from, to ), triangle, side, from < to } );
            }
        const auto getEnds = []( const Edge& edge ) { return std::pair( edge.low, edge.high ); };
        std::ranges::sort( edges, {}, getEnds );
        neighbours.assign( triangles.size(), { cNone, cNone, cNone } );
        for ( auto first = edges.begin(); first != edges.end(); )
        {
            const auto end = std::find_if( first, edges.end(),
                [&]( const Edge& edge ) { return getEnds( edge ) != getEnds( *first ); } );
            if ( const auto second = first + 1; end - first == 2 && first->isUpward != second->isUpward )
            {
                neighbours[first->triangle][first->side] = second->triangle;
                neighbours[second->triangle][second->side] = first->triangle;
            }
            first = end;
        }
    }

    static constexpr std::uint32_t cNone = ~0u;

    std::vector<PxVec3> vertices;
    std::vector<PxTriangle> triangles;
    std::vector<PxTriangle> neighbours; ///< of each triangle, one for each edge; or cNone
    btTriangleIndexVertexArray arrays;
    Tree tree;
    PxBounds3 bounds;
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

PxBounds3 PxTriangleMesh::getLocalBounds() const
{
    return m_parts->bounds;
}

void PxTriangleMesh::visitTriangles( const PxBounds3& bounds, PxTriangleVisitor visit ) const
{
    m_parts->Search( bounds.getCenter(), {}, bounds.getExtents(), visit );
}

void PxTriangleMesh::visitTriangles( const PxVec3& from, const PxVec3& to, PxTriangleVisitor visit ) const
{
    m_parts->Search( from, to - from, {}, visit );
}

std::optional<PxCorners> PxTriangleMesh::getNeighbour( std::uint32_t triangle, int edge ) const
{
    const std::uint32_t neighbour = m_parts->neighbours[triangle][edge];
    return neighbour != Parts::cNone ? std::optional( m_parts->GetCorners( neighbour ) ) : std::nullopt;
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

    PxTriangleMesh::Parts parts( std::move( vertices ), std::move( kept ) );
    parts.tree.build(
        &parts.arrays, true, ToBullet( parts.bounds.minimum ), ToBullet( parts.bounds.maximum ) );

    Header header;
    header.vertexCount = std::uint32_t( parts.vertices.size() );
    header.triangleCount = std::uint32_t( parts.triangles.size() );
    parts.tree.Save( header );
    return Cook( header, std::span( parts.vertices ), std::span( parts.triangles ),
        std::span( &parts.tree.getQuantizedNodeArray()[0], header.nodeCount ) );
}

std::unique_ptr<PxTriangleMesh> createTriangleMesh( std::span<const char> cooked )
{
    const auto header = TakeHeader<Header>( cooked );
    if ( !header || header->triangleCount > MaxTriangles || header->nodeCount == 0 )
        return nullptr;
    auto vertices = TakeArray<PxVec3>( cooked, header->vertexCount );
    auto triangles = TakeArray<PxTriangle>( cooked, header->triangleCount );
    if ( vertices.empty() || triangles.empty() || !std::ranges::all_of( vertices, &PxVec3::isFinite ) ||
         cooked.size() != header->nodeCount * sizeof( btQuantizedBvhNode ) )
        return nullptr;
    for ( const PxTriangle& triangle : triangles )
        if ( std::ranges::max( triangle ) >= vertices.size() )
            return nullptr;

    auto parts = std::make_unique<PxTriangleMesh::Parts>( std::move( vertices ), std::move( triangles ) );
    if ( !parts->tree.Load( *header, cooked.data() ) )
        return nullptr;
    parts->FindNeighbours();
    return std::make_unique<PxTriangleMesh>( std::move( parts ) );
}

} // namespace physx
