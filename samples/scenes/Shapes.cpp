#include "Shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Samples
{

namespace
{

struct Corner
{
    int32_t position;
    Vector normal;
    double u, v;
};

void AddQuad( FbxScene::Geometry& out, const std::array<Corner, 4>& corners )
{
    if ( out.uvs.empty() )
        out.uvs.push_back( { "map1", {} } );
    for ( const Corner& corner : corners )
    {
        out.corners.push_back( &corner == &corners.back() ? -1 - corner.position : corner.position );
        out.normals.insert( out.normals.end(), corner.normal.begin(), corner.normal.end() );
        out.uvs[0].second.push_back( corner.u );
        out.uvs[0].second.push_back( corner.v );
    }
}

} // namespace

FbxScene::Geometry MakeBox( const std::string& name, const Vector& size )
{
    FbxScene::Geometry out{ name };
    for ( int corner = 0; corner < 8; ++corner )
        for ( int axis = 0; axis < 3; ++axis )
            out.positions.push_back( ( corner >> axis & 1 ? 0.5 : -0.5 ) * size[axis] );
    for ( int axis = 0; axis < 3; ++axis )
    {
        const int u = 1 << ( axis + 1 ) % 3;
        const int v = 1 << ( axis + 2 ) % 3;
        for ( int side = 0; side < 2; ++side )
        {
            Vector normal{};
            normal[axis] = side ? 1 : -1;
            const int base = side << axis;
            // Seen from outside, the corners run against the clock.
            const int first = side ? u : v;
            const int last = side ? v : u;
            AddQuad( out, { { { base, normal, 0, 0 }, { base + first, normal, 1, 0 },
                              { base + u + v, normal, 1, 1 }, { base + last, normal, 0, 1 } } } );
        }
    }
    return out;
}

FbxScene::Geometry MakeTube( const std::string& name, double radius, double height, int sides, int rings )
{
    FbxScene::Geometry out{ name };
    const auto direction = [&]( int side )
    {
        const double angle = side * 2 * std::numbers::pi / sides;
        return Vector{ std::cos( angle ), 0, -std::sin( angle ) };
    };
    for ( int ring = 0; ring < rings; ++ring )
        for ( int side = 0; side < sides; ++side )
        {
            const Vector d = direction( side );
            out.positions.insert(
                out.positions.end(), { d[0] * radius, height * ring / ( rings - 1 ), d[2] * radius } );
        }
    for ( int ring = 0; ring + 1 < rings; ++ring )
        for ( int side = 0; side < sides; ++side )
        {
            const auto corner = [&]( int s, int r )
            {
                return Corner{ ( ring + r ) * sides + ( side + s ) % sides, direction( side + s ),
                    double( side + s ) / sides, double( ring + r ) / ( rings - 1 ) };
            };
            AddQuad( out, { corner( 0, 0 ), corner( 1, 0 ), corner( 1, 1 ), corner( 0, 1 ) } );
        }
    return out;
}

FbxScene::Geometry MakeGround( const std::string& name, double size, int count )
{
    FbxScene::Geometry out{ name };
    const auto at = [&]( int i ) { return ( double( i ) / count - 0.5 ) * size; };
    // From 0 at the border to 1 where the hills begin.
    const auto rise = [&]( double way )
    {
        const double share = std::min( ( 0.5 - std::abs( way ) / size ) / 0.15, 1.0 );
        return share * share * ( 3 - 2 * share );
    };
    const auto height = [&]( double x, double z )
    { return ( 1 + std::sin( x ) * std::cos( z ) ) * rise( x ) * rise( z ) - 1; };
    for ( int z = 0; z <= count; ++z )
        for ( int x = 0; x <= count; ++x )
            out.positions.insert( out.positions.end(), { at( x ), height( at( x ), at( z ) ), at( z ) } );
    for ( int z = 0; z < count; ++z )
        for ( int x = 0; x < count; ++x )
        {
            const auto corner = [&]( int dx, int dz )
            {
                constexpr double cStep = 1e-4;
                const double px = at( x + dx ), pz = at( z + dz );
                const Vector n{ height( px - cStep, pz ) - height( px + cStep, pz ), 2 * cStep,
                    height( px, pz - cStep ) - height( px, pz + cStep ) };
                const double length = std::hypot( n[0], n[1], n[2] );
                return Corner{ ( z + dz ) * ( count + 1 ) + x + dx,
                    { n[0] / length, n[1] / length, n[2] / length }, double( x + dx ) / count,
                    double( z + dz ) / count };
            };
            AddQuad( out, { corner( 0, 0 ), corner( 0, 1 ), corner( 1, 1 ), corner( 1, 0 ) } );
        }
    return out;
}

} // namespace Samples
