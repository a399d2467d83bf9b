#pragma once

#include <gmock/gmock.h>

#include <support/ReportRecorder.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// An empty world that tests add their systems to.
struct WorldFixture : testing::Test
{
    template<class... Components>
    Entity Spawn( const Math::Transform& place, Components... components )
    {
        const Entity ent = SpawnEntity( world, place );
        ( world.AddComponent( ent, std::move( components ) ), ... );
        return ent;
    }

    void Run( int frames, float deltaTime )
    {
        for ( int i = 0; i < frames; ++i )
            world.Update( deltaTime, GetInlineExecutor() );
    }

    TransformComponent& TransformOf( Entity ent ) { return *world.GetComponent<TransformComponent>( ent ); }

    ReportRecorder reports;
    bool isRegistered = ( GetTypeRegistrar().RunAll( GetTypeRegistry() ), true );
    World world;
};

/// Keeps the events of a type that go over a world's system bus.
template<class Event>
struct Heard : std::vector<Event>
{
    explicit Heard( World& world )
    {
        node.Connect( world.GetEventBus() );
        node.Subscribe<Event>( [this]( const Event& event ) { this->push_back( event ); } );
    }

    WorldEventNode node;
};

inline Math::Quaternion TurnAboutY( float degrees )
{
    return Math::Quaternion::FromAxis( { 0, 1, 0 }, Math::Degree{ degrees } );
}

MATCHER_P3( IsNear, x, y, z, "" )
{
    *result_listener << "which is " << arg.x << " " << arg.y << " " << arg.z;
    return ( arg - Math::Vector3( float( x ), float( y ), float( z ) ) ).Length() < 1e-3f;
}

} // namespace Vorl
