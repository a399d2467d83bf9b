#include <benchmark/benchmark.h>

#include <filesystem>

#include <vorl/perf/TraceFile.h>

using namespace Vorl;

/// A zone that nobody listens to.
static void Scope( benchmark::State& state )
{
    for ( auto _ : state )
    {
        const ProfilerScope zone( "zone" );
        benchmark::ClobberMemory();
    }
}

BENCHMARK( Scope );

/// A zone that goes into a trace file.
static void ScopeInTraceFile( benchmark::State& state )
{
    const std::string path = std::filesystem::temp_directory_path() / "zar_perf.json";
    {
        const TraceFile trace( path );
        for ( auto _ : state )
            const ProfilerScope zone( "zone" );
    }
    std::filesystem::remove( path );
}

BENCHMARK( ScopeInTraceFile );
