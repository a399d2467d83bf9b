#include "PxConvexMesh.h"

#include "detail/Cooking.h"

#include <stdexcept>

#include <LinearMath/btConvexHullComputer.h>

namespace physx
{

using namespace detail;

namespace
{

/// The start of the cooked bytes. The vertices follow.
struct Header
{
    std::array<char, 4> magic = { 'V', 'H', 'U', 'L' };
    std::uint32_t version = 1;
    std::uint32_t checksum = 0;
    std::uint32_t vertexCount = 0;
};

/// A hull that fills less of the cube around it is flat.
constexpr float cLeastFilling = 1e-6f;

} // namespace

PxConvexMesh::PxConvexMesh( std::span<const PxVec3> points )
{
    if ( points.size() < 4 || !std::ranges::all_of( points, &PxVec3::isFinite ) )
        return;
    btConvexHullComputer hull;
    hull.compute( &points[0].x, sizeof( PxVec3 ), int( points.size() ), 0, 0 );
    // The hull's own vertices are rounded to a grid.
    for ( int i = 0; i < hull.vertices.size(); ++i )
        m_bounds.include( m_vertices.emplace_back( points[hull.original_vertex_index[i]] ) );

    // Each face is a fan of triangles, each of which makes a pyramid with the apex.
    const PxVec3 apex = m_bounds.getCenter();
    float volume = 0;
    PxVec3 moment;
    for ( int face = 0; face < hull.faces.size(); ++face )
    {
        const auto* first = &hull.edges[hull.faces[face]];
        const PxVec3 a = m_vertices[first->getSourceVertex()] - apex;
        PxVec3 normal;
        for ( const auto* edge = first->getNextEdgeOfFace(); edge != first; edge = edge->getNextEdgeOfFace() )
        {
            const PxVec3 b = m_vertices[edge->getSourceVertex()] - apex;
            const PxVec3 c = m_vertices[edge->getTargetVertex()] - apex;
            const PxVec3 area = ( b - a ).cross( c - a );
            const float pyramid = area.dot( a ) / 6;
            normal += area;
            volume += pyramid;
            moment += ( a + b + c ) * ( pyramid / 4 );
        }
        PxPlane plane{ normal.getNormalized(), PxBounds3::cFar };
        for ( const PxVec3& vertex : m_vertices )
            plane.d = std::min( plane.d, -plane.n.dot( vertex ) );
        if ( !plane.n.isZero() )
            m_planes.push_back( plane );
    }
    if ( std::isfinite( volume ) &&
         volume > cLeastFilling * std::pow( m_bounds.getExtents().maxElement() * 2, 3.f ) )
    {
        m_volume = volume;
        m_center = apex + moment / volume;
    }
}

std::vector<char> cookConvexMesh( std::span<const PxVec3> points )
{
    const PxConvexMesh mesh( points );
    if ( mesh.getVolume() == 0 )
        throw std::runtime_error( "its points enclose no volume" );
    return Cook( Header{ .vertexCount = std::uint32_t( mesh.getVertices().size() ) }, mesh.getVertices() );
}

std::unique_ptr<PxConvexMesh> createConvexMesh( std::span<const char> cooked )
{
    const auto header = TakeHeader<Header>( cooked );
    if ( !header )
        return nullptr;
    auto mesh = std::make_unique<PxConvexMesh>( TakeArray<PxVec3>( cooked, header->vertexCount ) );
    return mesh->getVolume() > 0 && cooked.empty() ? std::move( mesh ) : nullptr;
}

} // namespace physx
