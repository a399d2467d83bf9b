// needs: zar_concurrent
#include <benchmark/benchmark.h>

#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/LambdaSystem.h>
#include <vorl/world/RunInParallel.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/TransformsSynchronizeSystem.h>
#include <vorl/world/World.h>

namespace Vorl
{
namespace
{

/// About 50 microseconds of computing.
float Work()
{
    float value = 1;
    for ( int i = 0; i < 20'000; ++i )
        value = value * 0.999f + 0.001f * float( i );
    return value;
}

// 50 systems that each write a component of their own.
void Frame( benchmark::State& state )
{
    const bool isParallel = state.range( 0 );
    InitTaskScheduler();
    {
        World world;
        for ( int i = 0; i < 50; ++i )
            world.AddSystem<LambdaSystem>( "work", []( float ) { benchmark::DoNotOptimize( Work() ); } )
                .SetAccess( ComponentMask().Set( 100 + i ), {} );
        for ( auto _ : state )
            world.Update( 0, isParallel ? GetDefaultTaskExecutor() : GetInlineExecutor() );
    }
    ShutdownTaskScheduler();
}

// What the machine has to give at the moment: the same work without a world.
void PlainParallelLoop( benchmark::State& state )
{
    InitTaskScheduler();
    for ( auto _ : state )
        RunInParallel( 50, []( std::size_t ) { benchmark::DoNotOptimize( Work() ); } );
    ShutdownTaskScheduler();
}

struct Numbered
{
    int number;
};

// Sent by one thread, or by 8 at once, and played back.
void SendThroughCommandBuffer( benchmark::State& state )
{
    constexpr int cPerThread = 10'000;
    const int threadCount = int( state.range( 0 ) );
    InitTaskScheduler();
    {
        World world;
        EntityCommandBuffer commands;
        for ( auto _ : state )
        {
            RunInParallel( threadCount,
                [&]( std::size_t )
                {
                    for ( int i = 0; i < cPerThread; ++i )
                        commands.SendEvent( Numbered{ i } );
                } );
            commands.Flush( world );
            state.PauseTiming();
            world.Update( 0, GetInlineExecutor() );
            state.ResumeTiming();
        }
    }
    ShutdownTaskScheduler();
    state.SetItemsProcessed( state.iterations() * cPerThread * threadCount );
}

constexpr int cTransformCount = 100'000;

/// Moves everything on the workers, as systems do.
void Move( World& world )
{
    world.VisitParallel<TransformComponent>(
        []( Entity, TransformComponent& transform ) { transform.local.position.x += 1; } );
}

// The world transforms of entities of which the given share hangs under others, and all of which move.
void WorldTransforms( benchmark::State& state )
{
    InitTaskScheduler();
    {
        World world;
        const int childrenOfTen = int( state.range( 0 ) );
        Entity parent;
        for ( int i = 0; i < cTransformCount; ++i )
        {
            const Entity ent = world.CreateEntity();
            world.AddComponent<TransformComponent>( ent );
            if ( i % 10 < childrenOfTen && parent.IsValid() )
                world.AttachToParent( ent, parent );
            else
                parent = ent;
        }
        world.AddSystem<TransformsSynchronizeSystem>();
        for ( auto _ : state )
        {
            state.PauseTiming();
            Move( world );
            state.ResumeTiming();
            world.Update( 0 );
        }
    }
    ShutdownTaskScheduler();
    state.SetItemsProcessed( state.iterations() * cTransformCount );
}

// The same sums over plain arrays, on one thread.
void PlainTransforms( benchmark::State& state )
{
    std::vector<Math::Transform> local( cTransformCount );
    std::vector<Math::Transform> world( cTransformCount );
    for ( auto _ : state )
    {
        for ( int i = 0; i < cTransformCount; ++i )
            world[i] = Math::Transform::Combine( world[i / 10 * 10], local[i] );
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed( state.iterations() * cTransformCount );
}

/// Looks components up through the world, which checks the access, or through its store.
template<bool isThroughWorld>
void LookUp( benchmark::State& state )
{
    World world;
    Vector<Entity> entities( 1000 );
    for ( Entity& ent : entities )
        world.AddComponent<TransformComponent>( ent = world.CreateEntity() );
    for ( auto _ : state )
        for ( const Entity ent : entities )
            benchmark::DoNotOptimize( isThroughWorld
                                          ? world.GetComponent<const TransformComponent>( ent )
                                          : world.GetStore().GetComponent<const TransformComponent>( ent ) );
    state.SetItemsProcessed( state.iterations() * entities.size() );
}

BENCHMARK( LookUp<false> );
BENCHMARK( LookUp<true> );

// The time for each child stays the same however many there are.
void RemoveParent( benchmark::State& state )
{
    World world;
    for ( auto _ : state )
    {
        state.PauseTiming();
        const Entity parent = world.CreateEntity();
        for ( int i = 0; i < state.range( 0 ); ++i )
            world.AttachToParent( world.CreateEntity(), parent );
        state.ResumeTiming();
        world.RemoveEntity( parent );
    }
    state.SetItemsProcessed( state.iterations() * state.range( 0 ) );
}

BENCHMARK( RemoveParent )->Arg( 2'000 )->Arg( 200'000 )->Unit( benchmark::kMillisecond );
BENCHMARK( Frame )->Arg( 0 )->Arg( 1 )->UseRealTime()->Unit( benchmark::kMicrosecond );
BENCHMARK( PlainParallelLoop )->UseRealTime()->Unit( benchmark::kMicrosecond );
BENCHMARK( SendThroughCommandBuffer )->Arg( 1 )->Arg( 8 )->UseRealTime()->Unit( benchmark::kMicrosecond );
BENCHMARK( PlainTransforms )->UseRealTime()->Unit( benchmark::kMicrosecond );
BENCHMARK( WorldTransforms )->Arg( 0 )->Arg( 9 )->UseRealTime()->Unit( benchmark::kMicrosecond );

} // namespace
} // namespace Vorl
