#include <vorl/entity/EntityManager.h>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/entity/ComponentIndexer.h>

namespace Vorl
{
namespace
{

TEST( EntityManager, UsesIndicesAgainLate )
{
    EntityManager manager;
    const Entity first = manager.CreateEntity();
    EXPECT_EQ( first.GetId(), 0u );
    manager.DestroyEntity( first );
    manager.DestroyEntity( first );
    EXPECT_FALSE( manager.IsAlive( first ) );
    for ( std::uint32_t index = 1; index <= 1024; ++index )
    {
        const Entity ent = manager.CreateEntity();
        ASSERT_EQ( ent, Entity( index, 0 ) );
        manager.DestroyEntity( ent );
    }
    EXPECT_EQ( manager.CreateEntity(), Entity( 0, 1 ) );
    EXPECT_EQ( manager.CreateEntity(), Entity( 1025, 0 ) );
}

TEST( EntityManager, MakesGivenHandlesLive )
{
    ReportRecorder reports;
    EntityManager manager;
    const Entity ent( 10, 3 );
    EXPECT_EQ( manager.CreateEntityWithId( ent ), ent );
    EXPECT_TRUE( manager.IsAlive( ent ) );
    EXPECT_TRUE( manager.IsAlive( Entity( ent.GetId() | 0xC0000000 ) ) ); // the upper bits are not in use
    EXPECT_EQ( manager.CreateEntity().GetIndex(), 11u );
    manager.CreateEntityWithId( ent );
    EXPECT_EQ( reports.TakeAssertions(),
        Texts{ "ERROR: trying to create entity with id: `12582922` but it is already in world!" } );
    manager.DestroyEntity( ent );
    manager.CreateEntityWithId( ent ); // out of the free ones
    EXPECT_TRUE( manager.IsAlive( ent ) );
    EXPECT_EQ( manager.GetGeneration( 100 ), 0 );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "m_generations.size() > idx" } );
}

TEST( EntityManager, KeepsTheOrderOfFreeIndices )
{
    EntityManager manager;
    for ( std::uint32_t index = 0; index < 1030; ++index )
        manager.CreateEntity();
    for ( std::uint32_t index = 0; index < 1030; ++index )
        manager.DestroyEntity( Entity( index, 0 ) );
    const Vector<Entity> ids{ Entity( 3, 7 ), Entity( 1, 2 ), Entity( 5000, 1 ) };
    manager.PrepareToCreate( ids );
    for ( const Entity id : ids )
        manager.CreateEntityWithId( id );
    for ( const std::uint32_t index : { 0, 2, 4, 5 } )
        EXPECT_EQ( manager.CreateEntity(), Entity( index, 1 ) );
    EXPECT_EQ( manager.CreateEntity(), Entity( 6, 1 ) );
}

/// As after a load: what was saved is alive again, and somebody may still have the handles that came after it.
TEST( EntityManager, NeverIssuesDeadHandlesOfAnother )
{
    EntityManager saved;
    const Entity first = saved.CreateEntity();
    EntityManager former = saved;
    for ( std::uint8_t generation = 0; generation < 5; ++generation )
    {
        former.DestroyEntity( Entity( first.GetIndex(), generation ) );
        former.CreateEntityWithId( Entity( first.GetIndex(), generation + 1 ) );
    }
    former.DestroyEntity( Entity( first.GetIndex(), 5 ) );
    saved.AvoidDeadHandles( former );
    EXPECT_TRUE( saved.IsAlive( first ) );
    saved.DestroyEntity( first );
    EXPECT_EQ( saved.GetGeneration( first.GetIndex() ), 6 );

    // One that takes the place of a later one is followed by a still later one.
    saved.CreateEntityWithId( first );
    saved.DestroyEntity( first );
    EXPECT_EQ( saved.GetGeneration( first.GetIndex() ), 6 );
}

TEST( EntityManager, RunsOutOfIndices )
{
    ReportRecorder reports;
    EntityManager manager;
    const Entity last( Entity::cMaxCount - 1, 0 );
    manager.CreateEntityWithId( last );
    for ( std::uint32_t index = 0; index < last.GetIndex() - 1024; ++index ) // those that were skipped
        ASSERT_TRUE( manager.CreateEntity().IsValid() );
    EXPECT_FALSE( manager.CreateEntity().IsValid() );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "ERROR: entity index overflow!" } );
    EXPECT_TRUE( manager.IsAlive( last ) );
}

TEST( ComponentIndexer, LeavesNoGaps )
{
    ReportRecorder reports;
    ComponentIndexer indexer;
    const Entity entities[] = { Entity( 5, 0 ), Entity( 8200, 0 ), Entity( 6, 2 ) };
    for ( int i = 0; i < 3; ++i )
        EXPECT_EQ( indexer.Add( entities[i] ), i );
    EXPECT_EQ( indexer.Remove( entities[0] ), 2 );
    EXPECT_EQ( indexer.GetIdx( entities[2] ), 0 );
    EXPECT_EQ( indexer.GetEntity( 0 ), entities[2] );
    EXPECT_EQ( indexer.GetIdx( entities[1] ), 1 );
    EXPECT_FALSE( indexer.Has( entities[0] ) );
    EXPECT_FALSE( indexer.GetEntity( 2 ).IsValid() );
    EXPECT_EQ( indexer.Remove( entities[0] ), -1 );
    EXPECT_EQ( indexer.Add( entities[1] ), 1 );
    EXPECT_EQ( reports.TakeAssertions(), ( Texts{ "Has( ent )", "!Has( ent )" } ) );
    EXPECT_EQ( indexer.GetCount(), 2 );
}

} // namespace
} // namespace Vorl
