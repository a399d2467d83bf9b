// The process's heap beside the C library's, in the same run and in turns, so that a busy machine slows
// both. "speedup" is what to look at: how many times faster global new and delete are.

#include <algorithm>
#include <barrier>
#include <cstdlib>
#include <ctime>
#include <numeric>
#include <random>
#include <vector>

#include <benchmark/benchmark.h>

#include <vorl/memory/ProfilingPolymorphicAllocator.h>

namespace
{

constexpr int cMaxThreads = 8;

struct EngineHeap
{
    static void* Allocate( std::size_t size ) { return ::operator new( size ); }

    static void Free( void* block ) { ::operator delete( block ); }
};

struct SystemHeap
{
    static void* Allocate( std::size_t size ) { return std::malloc( size ); }

    static void Free( void* block ) { std::free( block ); }
};

struct NamedHeap
{
    static void* Allocate( std::size_t size ) { return allocator.Allocate( size ); }

    static void Free( void* block ) { allocator.Deallocate( block ); }

    static inline Vorl::ProfilingPolymorphicAllocator allocator{ "benchmark" };
};

/// What one thread allocates, and the order in which the blocks are freed.
struct Work
{
    explicit Work( std::size_t count, unsigned seed )
        : sizes( count )
        , order( count )
        , blocks( count )
    {
        std::minstd_rand random( seed );
        std::generate( sizes.begin(), sizes.end(), [&] { return 16 + random() % 225; } );
        std::iota( order.begin(), order.end(), 0 );
        std::shuffle( order.begin(), order.end(), random );
    }

    std::vector<std::uint16_t> sizes;
    std::vector<std::uint32_t> order;
    std::vector<void*> blocks;
};

template<class Heap>
void AllocateAll( Work& work )
{
    for ( std::size_t i = 0; i < work.sizes.size(); ++i )
        *static_cast<std::size_t*>( work.blocks[i] = Heap::Allocate( work.sizes[i] ) ) = i;
}

template<class Heap>
void FreeAll( Work& work )
{
    for ( std::uint32_t i : work.order )
        Heap::Free( work.blocks[i] );
}

Work* gWork[cMaxThreads];
std::barrier<>* gBarrier;

/// The processor time of the calling thread in nanoseconds: what other programs take from it does not count,
/// and neither does sleeping for a lock.
double GetThreadTime()
{
    timespec time;
    clock_gettime( CLOCK_THREAD_CPUTIME_ID, &time );
    return time.tv_sec * 1e9 + time.tv_nsec;
}

/// Nanoseconds for one block, from its allocation to its end.
template<class Heap>
double Measure( int thread, int freedBy )
{
    gBarrier->arrive_and_wait();
    double time = -GetThreadTime();
    AllocateAll<Heap>( *gWork[thread] );
    time += GetThreadTime();
    gBarrier->arrive_and_wait();
    time -= GetThreadTime();
    FreeAll<Heap>( *gWork[freedBy] );
    time += GetThreadTime();
    return time / gWork[thread]->sizes.size();
}

double Median( std::vector<double>& values )
{
    std::nth_element( values.begin(), values.begin() + values.size() / 2, values.end() );
    return values[values.size() / 2];
}

/// Many blocks of 16 to 240 bytes, freed in another order; by their own thread or by the next one.
template<class Heap = EngineHeap>
void Blocks( benchmark::State& state, bool freedByNextThread )
{
    const int thread = state.thread_index();
    const int freedBy = freedByNextThread ? ( thread + 1 ) % state.threads() : thread;
    Work work( state.range( 0 ), thread );
    gWork[thread] = &work;
    if ( thread == 0 )
        gBarrier = new std::barrier<>( state.threads() );

    std::vector<double> engine;
    std::vector<double> system;
    for ( auto _ : state )
    {
        engine.push_back( Measure<Heap>( thread, freedBy ) );
        system.push_back( Measure<SystemHeap>( thread, freedBy ) );
    }
    const auto average = benchmark::Counter::kAvgThreads;
    state.counters["new_ns"] = { Median( engine ), average };
    state.counters["malloc_ns"] = { Median( system ), average };
    state.counters["speedup"] = { Median( system ) / Median( engine ), average };
}

void SameThread( benchmark::State& state )
{
    Blocks( state, false );
}

void NextThread( benchmark::State& state )
{
    Blocks( state, true );
}

void Named( benchmark::State& state )
{
    Blocks<NamedHeap>( state, false );
}

BENCHMARK( Named )->Arg( 1000 )->Iterations( 1000 );
BENCHMARK( Named )->Arg( 1000000 )->Iterations( 3 );
BENCHMARK( SameThread )->Arg( 1000 )->Threads( 1 )->Threads( 8 )->Iterations( 1000 );
BENCHMARK( SameThread )->Arg( 20000 )->Threads( 1 )->Threads( 8 )->Iterations( 100 );
BENCHMARK( SameThread )->Arg( 300000 )->Threads( 1 )->Threads( 8 )->Iterations( 9 );
BENCHMARK( NextThread )->Arg( 1000 )->Threads( 2 )->Threads( 8 )->Iterations( 1000 );
BENCHMARK( NextThread )->Arg( 20000 )->Threads( 2 )->Threads( 8 )->Iterations( 100 );
BENCHMARK( NextThread )->Arg( 300000 )->Threads( 2 )->Threads( 8 )->Iterations( 9 );

} // namespace
