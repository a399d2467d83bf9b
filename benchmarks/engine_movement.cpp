#include <algorithm>

#include <benchmark/benchmark.h>
#include <sched.h>

#include <vorl/movement/DrivenMovements.h>
#include <vorl/movement/SimpleMovementSystem.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{
namespace
{

constexpr int cCount = 100'000;
constexpr float cStep = 0.016f;

/// The system always asks the workers; those that start from now on take turns with this thread.
void StayOnOneProcessor()
{
    cpu_set_t one{};
    CPU_SET( sched_getcpu(), &one );
    sched_setaffinity( 0, sizeof( one ), &one );
}

void ForwardMovements( benchmark::State& state )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    StayOnOneProcessor();
    InitTaskScheduler();
    World world;
    world.AddSystem<SimpleMovementSystem>();
    for ( int i = 0; i < cCount; ++i )
    {
        auto forward = MakeUnique<SimpleForwardMovement>();
        forward->max_speed = forward->acceleration = 10;
        SimpleMovementComponent component;
        component.movement = std::move( forward );
        world.GetStore().CreateEntityWith( TransformComponent(), std::move( component ) );
    }
    for ( auto _ : state )
        world.Update( cStep, GetInlineExecutor() );
    ShutdownTaskScheduler();
}

// The measure: at most twice this.
void PlainArrays( benchmark::State& state )
{
    struct Drive
    {
        float speed = 0;
        float most = 10;
        float acceleration = 10;
        Math::Vector3 velocity;
    };

    std::vector<Drive> drives( cCount );
    std::vector<TransformComponent> transforms( cCount );
    for ( auto _ : state )
    {
        for ( int i = 0; i < cCount; ++i )
        {
            Drive& drive = drives[i];
            drive.speed = std::max( 0.0f, std::min( drive.speed + drive.acceleration * cStep, drive.most ) );
            drive.velocity = transforms[i].GetForward() * drive.speed;
            transforms[i].local.position += drive.velocity * cStep;
        }
        benchmark::DoNotOptimize( transforms.data() );
        benchmark::DoNotOptimize( drives.data() );
    }
}

BENCHMARK( ForwardMovements )->MeasureProcessCPUTime()->Unit( benchmark::kMicrosecond );
BENCHMARK( PlainArrays )->MeasureProcessCPUTime()->Unit( benchmark::kMicrosecond );

} // namespace
} // namespace Vorl
