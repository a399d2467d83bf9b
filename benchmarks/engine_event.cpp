#include <benchmark/benchmark.h>

#include <vorl/event/EventNode.h>

namespace Vorl
{
namespace
{

struct Damage
{
    std::uint32_t target = 0;
    float points = 1;
};

constexpr int cBatch = 10'000;

// The least that keeping and handling an event can cost.
void PlainVectorOfEvents( benchmark::State& state )
{
    std::vector<Damage> events;
    float sum = 0;
    const std::function<void( const Damage& )> handler = [&]( const Damage& damage )
    { sum += damage.points; };
    for ( auto _ : state )
    {
        for ( int i = 0; i < cBatch; ++i )
            events.push_back( { 1, 2 } );
        for ( const Damage& damage : events )
            handler( damage );
        events.clear();
    }
    benchmark::DoNotOptimize( sum );
    state.SetItemsProcessed( state.iterations() * cBatch );
}

/// Sends and delivers events to one handler.
template<class Bus>
void SendAndDeliver( benchmark::State& state )
{
    Bus bus;
    EventNodeAddressPolicyId<Bus> node;
    node.Connect( bus );
    float sum = 0;
    node.template Subscribe<Damage>( [&]( const Damage& damage ) { sum += damage.points; } );
    for ( auto _ : state )
    {
        for ( int i = 0; i < cBatch; ++i )
            bus.Send( Damage{ 1, 2 } );
        bus.Update( 0 );
    }
    benchmark::DoNotOptimize( sum );
    state.SetItemsProcessed( state.iterations() * cBatch );
}

BENCHMARK( PlainVectorOfEvents );
BENCHMARK( SendAndDeliver<SystemEventBus> );
BENCHMARK( SendAndDeliver<EntityEventBus> );

} // namespace
} // namespace Vorl
