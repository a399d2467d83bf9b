// needs: zar_data
#include <benchmark/benchmark.h>

#include <vorl/math/Transform.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/TypeInstance.h>

using namespace Vorl;

namespace
{

const Type& Find( const char* name )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    return *GetTypeRegistry().FindTypeByName( name );
}

void FindTypeByHash( benchmark::State& state )
{
    Find( "Transform" );
    const TypeRegistry& registry = GetTypeRegistry();
    for ( auto _ : state )
        benchmark::DoNotOptimize( registry.FindType( GetTypeHash<Math::Transform>() ) );
}

BENCHMARK( FindTypeByHash )->ThreadRange( 1, 8 )->UseRealTime();

void FindTypeByName( benchmark::State& state )
{
    Find( "Transform" );
    const TypeRegistry& registry = GetTypeRegistry();
    for ( auto _ : state )
        benchmark::DoNotOptimize( registry.FindTypeByName( "Transform" ) );
}

BENCHMARK( FindTypeByName );

void FindFieldByName( benchmark::State& state )
{
    const Type& type = Find( "NetPacketHeader" );
    for ( auto _ : state )
        benchmark::DoNotOptimize( type.FindField( "channelId" ) );
}

BENCHMARK( FindFieldByName );

void ReachFieldOfField( benchmark::State& state )
{
    Math::Transform transform;
    const TypeInstance instance{ &Find( "Transform" ), &transform };
    for ( auto _ : state )
        benchmark::DoNotOptimize( instance.GetField( "position" )->GetField( "y" )->value );
}

BENCHMARK( ReachFieldOfField );

void CompareFieldByField( benchmark::State& state )
{
    const Math::Transform left;
    const Math::Transform right;
    const Type& type = Find( "Transform" );
    for ( auto _ : state )
        benchmark::DoNotOptimize( type.CompareValues( &left, &right ) );
}

BENCHMARK( CompareFieldByField );

/// What the same costs where the type is known while compiling.
void CompareDirectly( benchmark::State& state )
{
    Math::Transform left;
    Math::Transform right;
    for ( auto _ : state )
    {
        benchmark::DoNotOptimize( left );
        benchmark::DoNotOptimize( right );
        benchmark::DoNotOptimize( left == right );
    }
}

BENCHMARK( CompareDirectly );

} // namespace
