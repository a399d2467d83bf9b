#include <algorithm>
#include <memory>
#include <random>

#include <benchmark/benchmark.h>

#include <vorl/entity/Ecs.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/serialization/BinarySerializer.h>

namespace Vorl
{
namespace
{

template<int>
struct Triple
{
    float x = 1;
    float y = 2;
    float z = 3;
};

using Position = Triple<0>;
using Velocity = Triple<1>;
using Force = Triple<2>;

} // namespace

template<int number>
struct TypeNameOf<Triple<number>>
{
    static constexpr FixedText<7> value{ UtfStringView( "Triple0Triple1Triple2" + 7 * number, 7 ) };
};

namespace
{

constexpr int cCount = 1'000'000;

void Add( Position& position, const Velocity& velocity )
{
    position.x += velocity.x;
    position.y += velocity.y;
    position.z += velocity.z;
}

std::unique_ptr<Ecs> MakeStore( int count )
{
    auto store = std::make_unique<Ecs>();
    store->RegisterComponent<Position>();
    store->RegisterComponent<Velocity>();
    store->RegisterComponent<Force>();
    for ( int i = 0; i < count; ++i )
        store->CreateEntityWith( Position(), Velocity() );
    return store;
}

// The loop that the visits are measured against.
void PlainArrays( benchmark::State& state )
{
    std::vector<Position> positions( cCount );
    const std::vector<Velocity> velocities( cCount );
    for ( auto _ : state )
    {
        for ( int i = cCount - 1; i >= 0; --i )
            Add( positions[i], velocities[i] );
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed( state.iterations() * cCount );
}

void VisitEntities( benchmark::State& state )
{
    const auto store = MakeStore( cCount );
    for ( auto _ : state )
    {
        store->Visit<Position, const Velocity>(
            []( Entity, Position& position, const Velocity& velocity ) { Add( position, velocity ); } );
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed( state.iterations() * cCount );
}

void VisitPages( benchmark::State& state )
{
    const auto store = MakeStore( cCount );
    for ( auto _ : state )
    {
        store->VisitStorageGroups( store->BuildComponentSignature<Position, Velocity>(), {},
            []( DefaultEcsGroup& group )
            {
                group.VisitPages<Position, const Velocity>(
                    []( int count, const Entity*, Position* positions, const Velocity* velocities )
                    {
                        for ( int i = count - 1; i >= 0; --i )
                            Add( positions[i], velocities[i] );
                    } );
            } );
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed( state.iterations() * cCount );
}

void CreateWithThreeComponents( benchmark::State& state )
{
    constexpr int cBatch = 100'000;
    for ( auto _ : state )
    {
        state.PauseTiming();
        auto store = MakeStore( 0 );
        state.ResumeTiming();
        for ( int i = 0; i < cBatch; ++i )
            store->CreateEntityWith( Position(), Velocity(), Force() );
        state.PauseTiming();
        store.reset();
        state.ResumeTiming();
    }
    state.SetItemsProcessed( state.iterations() * cBatch );
}

void AddAndRemoveComponent( benchmark::State& state )
{
    const auto store = MakeStore( 100'000 );
    Vector<Entity> entities;
    store->CollectLiveEntities( entities );
    std::size_t next = 0;
    for ( auto _ : state )
    {
        const Entity ent = entities[next];
        next = ( next + 7919 ) % entities.size();
        store->CreateComponent<Force>( ent );
        store->RemoveComponent<Force>( ent );
    }
    state.SetItemsProcessed( state.iterations() * 2 );
}

void GetComponents( benchmark::State& state )
{
    const auto store = MakeStore( 100'000 );
    Vector<Entity> entities;
    store->CollectLiveEntities( entities );
    std::size_t next = 0;
    for ( auto _ : state )
    {
        benchmark::DoNotOptimize( store->GetComponent<const Position>( entities[next] ) );
        next = ( next + 7919 ) % entities.size();
    }
    state.SetItemsProcessed( state.iterations() );
}

/// Loads a saved store into one whose entities have gone in any order.
void LoadIntoEmptiedStore( benchmark::State& state )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    const int count = int( state.range( 0 ) );
    const auto store = MakeStore( count );
    MemoryStream stream;
    BinarySerializer( stream, SerializationArchive::Mode::Writing ).SerializeValue( *store );
    std::mt19937 random( 1 );
    for ( auto _ : state )
    {
        state.PauseTiming();
        Vector<Entity> entities;
        store->CollectLiveEntities( entities );
        std::ranges::shuffle( entities, random );
        for ( const Entity ent : entities )
            store->RemoveEntity( ent );
        stream.Seek( 0, SeekOrigin::Start );
        state.ResumeTiming();
        BinarySerializer( stream, SerializationArchive::Mode::Reading ).SerializeValue( *store );
    }
    state.SetItemsProcessed( state.iterations() * count );
}

BENCHMARK( PlainArrays )->Unit( benchmark::kMicrosecond );
BENCHMARK( VisitEntities )->Unit( benchmark::kMicrosecond );
BENCHMARK( VisitPages )->Unit( benchmark::kMicrosecond );
BENCHMARK( CreateWithThreeComponents )->Unit( benchmark::kMillisecond );
BENCHMARK( AddAndRemoveComponent );
BENCHMARK( GetComponents );
BENCHMARK( LoadIntoEmptiedStore )->Arg( 10'000 )->Arg( 100'000 )->Unit( benchmark::kMillisecond );

} // namespace
} // namespace Vorl
