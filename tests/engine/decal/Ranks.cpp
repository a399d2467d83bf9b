#include "DecalTest.h"

#include <fstream>

using DecalRanks = DecalTest;

TEST_F( DecalRanks, DecideWhichOfTwoStays )
{
    const struct
    {
        IdString older, newer;
        float distance;
        bool olderStays, newerStays;
    } cases[] = { { hole, hole, 0.7f, false, true }, { hole, hole, 0.72f, true, true },
        { hole, crater, 0, false, true }, { crater, hole, 0, true, false }, { hole, scratch, 0, true, false },
        { dent, hole, 0, false, true }, { crater, dent, 0, false, true }, { crater, sign, 0, false, true },
        { sign, scratch, 0, true, true }, { sign, sign, 0, true, true } };

    for ( const auto& [olderName, newerName, distance, olderStays, newerStays] : cases )
    {
        SCOPED_TRACE( std::string( newerName.GetString() ) + " on " + olderName.GetString() );
        DecalWorld world;
        world.SpawnGround();
        const Entity older = world.Shoot( olderName ), newer = world.Shoot( newerName, distance );
        EXPECT_TRUE( world.IsAlive( older ) );
        world.Run( 1 );
        EXPECT_EQ( world.IsAlive( older ), olderStays );
        EXPECT_EQ( world.IsAlive( newer ), newerStays );
    }
}

TEST_F( DecalRanks, OneThatIsKeptAwayReplacesNothing )
{
    DecalWorld world;
    world.SpawnGround();
    const Entities both{ world.Shoot( scratch, -0.5f ), world.Shoot( crater, 0.5f ) };
    world.Shoot( hole );
    world.Run( 2 );
    EXPECT_THAT( world.GetDecals(), testing::UnorderedElementsAreArray( both ) );
}

TEST_F( DecalRanks, OneOnAMovingThingCountsWhereItIs )
{
    DecalWorld world;
    world.SpawnGround();
    const Entity gone = world.Shoot( { .blueprint = hole, .attach = true }, {} );
    world.SetWorldTransform( world.GetParentEntity( gone ), { .position = { 5, 0, 0 } } );
    world.Run( 0.125f );
    const Entity where = world.Shoot( hole ), there = world.Shoot( scratch, 5 );
    EXPECT_TRUE( where.IsValid() );
    EXPECT_FALSE( there.IsValid() ) << "it still keeps others away";
    const Entity newer = world.Shoot( hole, 5 );
    world.Run( 1 );
    EXPECT_THAT( world.GetDecals(), testing::UnorderedElementsAre( where, newer ) );
}

TEST_F( DecalRanks, ARemovedDecalKeepsNobodyAwayAndDoesNotCount )
{
    Configure( "decal_max_count", "2" );
    DecalWorld world;
    world.SpawnGround();
    const Entity oldest = world.Shoot( hole, 5 );
    world.RemoveEntity( world.Shoot( crater ) );
    const Entity newest = world.Shoot( scratch );
    world.Run( 2 );
    EXPECT_THAT( world.GetDecals(), testing::UnorderedElementsAre( oldest, newest ) );
}

TEST_F( DecalRanks, TheOldestOfTooManyGoButUnlimitedOnesStay )
{
    DecalWorld world;
    world.SpawnGround();
    const Entity unlimited = world.Shoot( sign, -5 );
    world.Shoot( crater, 0 );
    const Entity second = world.Shoot( hole, 5 ), third = world.Shoot( scratch, 10 );
    Configure( "decal_max_count", "2" );
    world.Run( 2 );
    EXPECT_THAT( world.GetDecals(), testing::UnorderedElementsAre( unlimited, second, third ) );
    Configure( "decal_max_count", "-1" );
    world.Run( 2 );
    EXPECT_THAT( world.GetDecals(), ElementsAre( unlimited ) );
}

TEST_F( DecalRanks, SlipsInTheTableAreToldAndALimitThatIsNoNumberRanksLowest )
{
    std::ofstream( table, std::ios::app ) << "large huge\n{\nskorch \"\"\n}\n";
    DecalWorld world;
    EXPECT_THAT( reports.TakeAssertions(), testing::SizeIs( 1 ) );
    world.SpawnGround();
    world.Shoot( scratch );
    EXPECT_FALSE( world.Shoot( crater ).IsValid() );
    const auto isTold = testing::HasSubstr( "decal_limits.kvp names the blueprint" );
    EXPECT_THAT( reports.TakeLines(),
        testing::Contains( testing::AllOf( isTold, testing::HasSubstr( "skorch" ) ) ).Times( 1 ) );
}

TEST_F( DecalRanks, WithoutATableAllStay )
{
    Configure( "decal_max_count", "1" );
    std::filesystem::remove( table );
    DecalWorld world;
    world.SpawnGround();
    for ( const IdString blueprint : { hole, crater, hole } )
        world.Shoot( blueprint );
    world.Run( 2 );
    EXPECT_EQ( world.GetDecals().size(), 3 );
}
