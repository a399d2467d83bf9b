#include <benchmark/benchmark.h>

#include <vorl/physics/PhysicsBatchQuery.h>
#include <vorl/physics/PhysicsComponent.h>
#include <vorl/physics/PhysicsSystem.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/trigger/TriggerComponent.h>
#include <vorl/trigger/TriggerSystem.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{
namespace
{

constexpr int cTriggers = 1000;

/// 10,000 bodies on a grid, and triggers that hold about ten each.
struct Field
{
    Field()
    {
        const auto ball = MakeShared<PhysicsSphereShape>();
        ball->r = 0.4f;
        volume->r = 1.5f;
        const PhysicsDesc body{ { { .create_flags = PhysicsObjectDesc::STATIC, .Shapes = { ball } } } };
        TriggerComponent trigger;
        trigger.shapes = { volume };
        trigger.collision = 1;
        for ( int i = 0; i < cTriggers * 10; ++i )
        {
            const Math::Transform place{ .position = { float( i % 100 ), 0, float( i / 100 ) } };
            world.GetStore().CreateEntityWith( TransformComponent{ place, place }, PhysicsComponent( body ) );
            if ( i % 10 != 0 )
                continue;
            world.GetStore().CreateEntityWith( TransformComponent{ place, place }, trigger );
            places.push_back( place );
        }
        world.Update( 0.02f, GetInlineExecutor() );
    }

    bool isRegistered = ( GetTypeRegistrar().RunAll( GetTypeRegistry() ), true );
    World world;
    PhysicsSystem& physics = world.AddSystem<PhysicsSystem>();
    TriggerSystem& triggers = world.AddSystem<TriggerSystem>();
    SharedPtr<PhysicsSphereShape> volume = MakeShared<PhysicsSphereShape>();
    Vector<Math::Transform> places;
};

void Triggers( benchmark::State& state )
{
    Field field;
    for ( auto _ : state )
        field.triggers.Update( 0 );
}

// The measure: at most one and a half times this.
void OverlapsAlone( benchmark::State& state )
{
    Field field;
    PhysxScene& scene = field.physics.GetScene();
    PhysicsBatchQuery* const batch =
        scene.CreateBatchQuery( cTriggers, cTriggers * 32, PhysicsQueryKind::Overlap );
    for ( auto _ : state )
    {
        for ( const Math::Transform& place : field.places )
            batch->OverlapTransformed( *field.volume, place, 32, MakeQueryFilter( 1 ), nullptr );
        batch->Execute();
    }
    scene.ReleaseBatchQuery( batch );
}

BENCHMARK( Triggers )->MeasureProcessCPUTime()->Unit( benchmark::kMicrosecond );
BENCHMARK( OverlapsAlone )->MeasureProcessCPUTime()->Unit( benchmark::kMicrosecond );

} // namespace
} // namespace Vorl
