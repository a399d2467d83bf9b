#include <vorl/entity/Ecs.h>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/reflection/TypeBuilder.h>

namespace Vorl
{
namespace
{

struct Health
{
    int points = 100;
};

struct Position
{
    float x = 0;
    float y = 0;
    float z = 0;
};

TEST( Ecs, ComponentsFollowTheirEntity )
{
    ReportRecorder reports;
    Ecs store;
    store.RegisterComponent<Health>();
    store.RegisterComponent<Position>();
    Vector<Entity> entities;
    for ( int i = 0; i < 5000; ++i )
    {
        const Entity ent = store.CreateEntity();
        store.CreateComponent<Health>( ent )->points = i;
        if ( i % 2 )
            store.CreateComponent<Position>( ent )->x = float( i );
        entities.push_back( ent );
    }
    for ( int i = 0; i < 5000; i += 3 )
        EXPECT_TRUE( store.RemoveEntity( entities[i] ) );
    for ( int i = 0; i < 5000; ++i )
    {
        const Health* const health = store.GetComponent<const Health>( entities[i] );
        ASSERT_EQ( health != nullptr, i % 3 != 0 );
        EXPECT_EQ( health ? health->points : i, i );
    }
    int sum = 0;
    store.Visit<const Health, Position>( [&]( Entity, const Health& health, Position& position )
        { sum += health.points == int( position.x ); } );
    EXPECT_EQ( sum, 1667 );
}

} // namespace
} // namespace Vorl
