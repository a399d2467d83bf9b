#include <platform/fbx/Fbx.h>

#include <algorithm>
#include <array>
#include <map>
#include <random>
#include <set>

#include <samples/scenes/FbxScene.h>

#include <gtest/gtest.h>

using namespace Samples;

namespace
{

using Point = std::array<int, 2>;
using Outline = std::vector<Point>;

Point operator+( const Point& a, const Point& b )
{
    return { a[0] + b[0], a[1] + b[1] };
}

Point operator-( const Point& a, const Point& b )
{
    return { a[0] - b[0], a[1] - b[1] };
}

/// Twice the area of a triangle; positive against the clock.
int GetArea( const Point& a, const Point& b, const Point& c )
{
    const Point u = b - a, v = c - a;
    return u[0] * v[1] - u[1] * v[0];
}

/// A floor of square metres that hang together, with some of the points on its straight walls. Where two of its
/// squares only touch, so does the outline. Empty where the floor has a hole.
Outline MakeFloor( std::mt19937& random, int size )
{
    constexpr Point Steps[] = { { 1, 0 }, { 0, 1 }, { -1, 0 }, { 0, -1 } };
    std::vector<Point> squares{ { 0, 0 } };
    while ( int( squares.size() ) < size )
        if ( const Point next = squares[random() % squares.size()] + Steps[random() % 4];
             std::ranges::find( squares, next ) == squares.end() )
            squares.push_back( next );

    // A wall stands where a square has no neighbour, and has its square to the left.
    std::set<std::pair<Point, int>> walls;
    for ( const Point& square : squares )
        for ( int side = 0; side < 4; ++side )
            if ( std::ranges::find( squares, square + Steps[( side + 3 ) % 4] ) == squares.end() )
                walls.insert( { square + Point{ side == 1 || side == 2, side >= 2 }, side } );
    Outline out;
    auto left = walls;
    auto [at, side] = *walls.begin();
    while ( left.erase( { at, side } ) == 1 )
    {
        const int last = side;
        at = at + Steps[side];
        // Where two squares touch, the way goes on along the same one.
        for ( const int turn : { 1, 0, 3 } )
            if ( walls.contains( { at, ( last + turn ) % 4 } ) )
            {
                side = ( last + turn ) % 4;
                break;
            }
        if ( side != last || random() % 2 == 0 )
            out.push_back( at );
    }
    return left.empty() ? out : Outline();
}

/// Four points on a small grid whose outline does not cross itself: one way to cut them leaves two halves.
Outline MakeQuad( std::mt19937& random )
{
    Outline out( 4 );
    for ( Point& point : out )
        point = { int( random() % 4 ), int( random() % 4 ) };
    for ( const std::size_t i : { 0, 1 } )
        if ( GetArea( out[i], out[i + 1], out[i + 2] ) > 0 &&
             GetArea( out[i], out[i + 2], out[( i + 3 ) % 4] ) > 0 )
            return out;
    return {};
}

/// The walls of a shape that consists of triangles: their sides, but for those between two of them.
std::map<std::pair<Point, Point>, int> GetWalls( const std::vector<Outline>& parts )
{
    std::map<std::pair<Point, Point>, int> out;
    for ( const Outline& part : parts )
        for ( std::size_t i = 0; i < part.size(); ++i )
        {
            const Point &from = part[i], &to = part[( i + 1 ) % part.size()];
            ++out[{ from, to }];
            --out[{ to, from }];
        }
    std::erase_if( out, []( const auto& wall ) { return wall.second <= 0; } );
    return out;
}

/// The outline as a polygon that lies slantwise in space, and the triangles that are read, flat again.
std::vector<Outline> Import( const Outline& outline )
{
    // As a floor that is not quite level, in centimetres.
    const auto place = []( const Point& p ) {
        return Vector{ 96. * p[0] + 28. * p[1] + 7, 60. * p[0] - 15. * p[1] - 20, 28. * p[0] - 96. * p[1] };
    };
    FbxScene::Geometry geometry{ "floor" };
    for ( std::size_t i = 0; i < outline.size(); ++i )
    {
        const Vector position = place( outline[i] );
        geometry.positions.insert( geometry.positions.end(), position.begin(), position.end() );
        geometry.corners.push_back( i + 1 == outline.size() ? -1 - int32_t( i ) : int32_t( i ) );
    }
    FbxScene scene;
    scene.AddGeometry( scene.AddNode( "floor", 0, {}, "Mesh" ), geometry );
    const Fbx::Mesh mesh = Fbx::Import( scene.Write( FbxForm::Binary ) ).meshes.at( 0 );
    for ( const Fbx::Vector3& normal : mesh.normals )
        EXPECT_GT( normal[1], 0.8f ) << "the floor shows its underside";

    std::vector<Outline> out;
    for ( std::size_t i = 0; i < mesh.indices.size(); i += 3 )
        for ( Outline& triangle = out.emplace_back(); triangle.size() < 3; )
        {
            const Fbx::Vector3& position = mesh.positions[mesh.indices[i + triangle.size()]];
            triangle.push_back( *std::ranges::find_if( outline,
                [&]( const Point& p )
                {
                    const Vector expected = place( p );
                    return std::abs( expected[0] - position[0] ) + std::abs( expected[2] - position[2] ) <
                           0.01;
                } ) );
        }
    return out;
}

void Check( const Outline& outline )
{
    const std::vector<Outline> triangles = Import( outline );
    bool areRight = GetWalls( triangles ) == GetWalls( { outline } );
    // None turned over: then the walls are right only where everything is covered, and once.
    for ( const Outline& t : triangles )
        areRight &= GetArea( t[0], t[1], t[2] ) >= 0;
    std::string text;
    for ( const Point& point : outline )
        text += " (" + std::to_string( point[0] ) + "," + std::to_string( point[1] ) + ")";
    ASSERT_TRUE( areRight ) << triangles.size() << " triangles for" << text;
}

} // namespace

TEST( Polygons, TrianglesFillTheOutlineAndKeepItsCorners )
{
    // A letter O: the outline goes in to the hole and back out.
    Check( { { 0, 0 }, { 3, 0 }, { 3, 4 }, { 0, 4 }, { 0, 0 }, { 1, 1 }, { 1, 3 }, { 2, 3 }, { 2, 1 },
        { 1, 1 } } );

    std::mt19937 random( 7 );
    for ( int count = 0; count < 600 && !HasFatalFailure(); )
        if ( const Outline outline =
                 count % 2 == 0 ? MakeQuad( random ) : MakeFloor( random, 3 + count / 10 );
             !outline.empty() )
        {
            ++count;
            Check( outline );
        }
}
