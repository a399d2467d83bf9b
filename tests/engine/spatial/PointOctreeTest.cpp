#include <vorl/spatial/PointOctree.h>

#include <gmock/gmock.h>
#include <support/ReportRecorder.h>

#include <vorl/math/Random.h>

using namespace Vorl;
using Math::Vector3;
using testing::ElementsAre;
using testing::IsEmpty;

static constexpr Math::Aabb cBox{ {}, Vector3( 8 ) };

static std::vector<int> Find( const PointOctree<int>& octree, const Vector3& center, float radius )
{
    Vector<int> found;
    octree.FindInSphere( { radius, center }, found );
    return { found.begin(), found.end() };
}

TEST( PointOctree, FindsWhatAScanFindsAlsoWhenThePoolIsUsedUp )
{
    for ( const std::size_t depth : { 0, 1, 2, 4 } )
    {
        Random random( depth );
        const auto draw = [&] {
            return Vector3{ random.GetFloat( -8, 8 ), random.GetFloat( -8, 8 ), random.GetFloat( -8, 8 ) };
        };
        PointOctree<int> octree( cBox, depth );
        std::map<int, Vector3> points;
        for ( int i = 0; i < 900; ++i )
            octree.Insert( points[i] = draw(), i );
        for ( int i = 0; i < 900; i += 3 )
        {
            octree.Remove( i );
            points.erase( i );
        }
        for ( int query = 0; query < 30; ++query )
        {
            const Vector3 center = draw();
            std::vector<int> near;
            for ( const auto& [item, point] : points )
                if ( ( point - center ).Length() < 3 )
                    near.push_back( item );
            ASSERT_THAT( Find( octree, center, 3 ), testing::UnorderedElementsAreArray( near ) ) << depth;
        }
    }
}

TEST( PointOctree, AnswersWithANodesOwnItemsFirstAndThenByOctant )
{
    PointOctree<int> octree( cBox, 2 );
    const Vector3 places[] = { { 9, 0, 0 }, { -1, -1, -1 }, { -1, -1, 1 }, { 1, -1, 1 }, { 1, -1, -1 },
        { -1, 1, -1 }, { -1, 1, 1 }, { 1, 1, 1 }, { 1, 1, -1 } };
    for ( int i = 8; i >= 0; --i )
        octree.Insert( places[i], i );
    octree.Insert( {}, 9 ); // on all faces, so in the first octant
    EXPECT_THAT( Find( octree, {}, 10 ), ElementsAre( 0, 1, 9, 2, 3, 4, 5, 6, 7, 8 ) );
}

TEST( PointOctree, LeavesOutTheRimOfTheSphereAndSpheresThatMissTheBox )
{
    PointOctree<int> octree( cBox, 2 );
    octree.Insert( { 2, 1, 1 }, 1 );
    octree.Insert( { 12, 0, 0 }, 2 );
    EXPECT_THAT( Find( octree, { 1, 1, 1 }, 1 ), IsEmpty() );
    EXPECT_THAT( Find( octree, { 12, 0, 0 }, 4 ), IsEmpty() );
    EXPECT_THAT( Find( octree, { 12, 0, 0 }, 4.5f ), ElementsAre( 2 ) );
}

TEST( PointOctree, RemovesOneCopyFromEachNode )
{
    PointOctree<int> octree( cBox, 2 );
    for ( const float x : { -5.0f, 5.0f, 5.0f } )
        octree.Insert( { x, 1, 1 }, 7 );
    octree.Remove( 7 );
    EXPECT_THAT( Find( octree, {}, 10 ), ElementsAre( 7 ) );
}

TEST( PointOctree, RefusesMoreThanSixLevels )
{
    const ReportRecorder reports;
    EXPECT_NO_THROW( PointOctree<int>( cBox, 6 ) );
    EXPECT_THAT( [] { PointOctree<int>( cBox, 7 ); },
        testing::ThrowsMessage<AbortReported>(
            testing::HasSubstr( "Max allowed octree depth 6, got:  7" ) ) );
}
