#include "Pieces.h"

#include "../PxConvexMesh.h"
#include "../PxHeightField.h"
#include "BoxFinder.h"
#include "Convex.h"

namespace physx::detail
{

namespace
{

constexpr PxVec3 cPoint[] = { { 0, 0, 0 } };
constexpr PxVec3 cLine[] = { { -1, 0, 0 }, { 1, 0, 0 } };

Convex MakePiece(
    const Placed& placed, const PxVec3& scale, std::span<const PxVec3> points = {}, float radius = 0 )
{
    const PxQuat& q = placed.pose.q;
    return { Vec( placed.pose.p ),
        { Vec( q.rotate( { scale.x, 0, 0 } ) ), Vec( q.rotate( { 0, scale.y, 0 } ) ),
            Vec( q.rotate( { 0, 0, scale.z } ) ) },
        points, radius + placed.inflation };
}

/// A cube with one side in the plane, large enough to stand for all that is behind it within the bounds.
Convex MakeHalfSpace( const Placed& placed, const PxBounds3& bounds )
{
    Convex piece = MakePiece( placed, { 1, 1, 1 } );
    piece.kind = Convex::Kind::HalfSpace;
    piece.front = piece.axes[0].getNormalized();
    const Vec across = piece.front.cross( piece.axes[1] ).getNormalized(), center( bounds.getCenter() );
    const double height = ( center - piece.origin ).dot( piece.front );
    const double size = Vec( bounds.getExtents() ).magnitude() * 2 + std::abs( height );
    piece.axes = { piece.front * size, across * size, piece.front.cross( across ) * size };
    piece.origin = center - piece.front * ( height + size );
    return piece;
}

void VisitPieces( const Placed& placed, const PxBounds3& bounds, PxVisitor<const Convex&> visit )
{
    placed.geometry.visit( [&]( const PxSphereGeometry& sphere )
        { visit( MakePiece( placed, {}, cPoint, sphere.radius ) ); },
        [&]( const PxPlaneGeometry& ) { visit( MakeHalfSpace( placed, bounds ) ); },
        [&]( const PxCapsuleGeometry& capsule ) {
            visit( MakePiece( placed, { capsule.halfHeight, 0, 0 }, cLine, capsule.radius ) );
        },
        [&]( const PxBoxGeometry& box ) { visit( MakePiece( placed, box.halfExtents ) ); },
        [&]( const PxConvexMeshGeometry& hull )
        { visit( MakePiece( placed, hull.scale, hull.mesh->getVertices() ) ); },
        [&]( const auto& )
        {
            Convex piece = MakePiece( placed, { 1, 1, 1 } );
            piece.kind = Convex::Kind::Triangle;
            VisitTriangles( placed.geometry,
                bounds.fattened( placed.inflation ).transformed( placed.pose.getInverse() ),
                [&]( const PxCorners& corners, std::uint32_t )
                {
                    const Vec first( corners[0] ),
                        normal = ( Vec( corners[1] ) - first ).cross( Vec( corners[2] ) - first );
                    piece.points = corners;
                    piece.front =
                        ( piece.axes[0] * normal.x + piece.axes[1] * normal.y + piece.axes[2] * normal.z )
                            .getNormalized();
                    visit( piece );
                } );
        } );
}

bool IsMirrored( const PxVec3& scale )
{
    return scale.x * scale.y * scale.z < 0;
}

PxCorners Scale( const PxCorners& corners, const PxVec3& scale )
{
    const bool isMirrored = IsMirrored( scale );
    return { corners[0].multiply( scale ), corners[isMirrored ? 2 : 1].multiply( scale ),
        corners[isMirrored ? 1 : 2].multiply( scale ) };
}

template<class Mesh>
void VisitScaled( const PxMeshGeometry<Mesh>& surface, const PxBounds3& bounds, PxTriangleVisitor visit )
{
    const PxVec3& scale = surface.scale;
    surface.mesh->visitTriangles( bounds.scaled( PxVec3{ 1, 1, 1 }.divide( scale ) ),
        [&]( const PxCorners& corners, std::uint32_t index ) { visit( Scale( corners, scale ), index ); } );
}

} // namespace

void VisitTriangles( const PxGeometryHolder& geometry, const PxBounds3& bounds, PxTriangleVisitor visit )
{
    if ( const auto* mesh = geometry.get<PxTriangleMeshGeometry>() )
        VisitScaled( *mesh, bounds, visit );
    else if ( const auto* field = geometry.get<PxHeightFieldGeometry>() )
        VisitScaled( *field, bounds, visit );
}

std::optional<PxCorners> GetNeighbour( const PxGeometryHolder& geometry, std::uint32_t triangle, int edge )
{
    const auto find = [&]( const auto& surface )
    {
        std::optional<PxCorners> found =
            surface.mesh->getNeighbour( triangle, IsMirrored( surface.scale ) ? 2 - edge : edge );
        if ( found )
            *found = Scale( *found, surface.scale );
        return found;
    };
    if ( const auto* mesh = geometry.get<PxTriangleMeshGeometry>() )
        return find( *mesh );
    const auto* field = geometry.get<PxHeightFieldGeometry>();
    return field ? find( *field ) : std::nullopt;
}

bool Overlap( const Placed& a, const Placed& b )
{
    bool isFound = false;
    VisitPieces( a, b.GetBounds(),
        [&]( const Convex& first )
        {
            if ( !isFound )
                VisitPieces( b, first.GetBounds(),
                    [&]( const Convex& second ) { isFound = isFound || Overlap( first, second ); } );
        } );
    return isFound;
}

std::optional<PxQueryHit> Sweep(
    const Placed& mover, const PxVec3& direction, float distance, const Placed& obstacle, PxHitFlags flags )
{
    // No farther than the obstacle reaches: the box around an endless way would be too coarse at its start.
    const PxBounds3 start = mover.GetBounds(), reach = obstacle.GetBounds();
    distance = std::min( distance, ( reach.getCenter() - start.getCenter() ).magnitude() +
                                       ( reach.getExtents() + start.getExtents() ).magnitude() );

    std::optional<PxQueryHit> best;
    const auto sweepPiece = [&]( const Convex& moved )
    {
        const PxBounds3 bounds = moved.GetBounds();
        const BoxFinder path( bounds.getCenter(), direction, bounds.getExtents() );
        VisitPieces( obstacle, bounds.swept( direction * distance ),
            [&]( const Convex& piece )
            {
                if ( piece.kind == Convex::Kind::Triangle && !path.Meets( piece.GetBounds(), distance ) )
                    return;
                const auto hit =
                    Sweep( moved, Vec( direction ), distance, piece, flags & PxHitFlag::eENTERING );
                if ( hit && ( !best || hit->distance < best->distance ) )
                {
                    best = hit;
                    distance = std::max( hit->distance, 0.f );
                }
            } );
    };
    VisitPieces( mover, reach.swept( direction * -distance ), sweepPiece );
    if ( best && best->distance < 0 && !( flags & PxHitFlag::eMTD ) )
        best = { .position = best->position, .normal = -direction };
    return best;
}

} // namespace physx::detail
