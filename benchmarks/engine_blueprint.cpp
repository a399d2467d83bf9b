#include <benchmark/benchmark.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{
namespace
{

struct Velocity
{
    Math::Vector3 value;

    static void Describe( TypeBuilder<Velocity>& type ) { type.Field( "value", &Velocity::value ); }
};

struct Health
{
    int points = 100;

    static void Describe( TypeBuilder<Health>& type ) { type.Field( "points", &Health::points ); }
};

struct Label
{
    UtfString text;

    static void Describe( TypeBuilder<Label>& type ) { type.Field( "text", &Label::text ); }
};

struct ShieldDesc
{
    int strength = 0;

    static void Describe( TypeBuilder<ShieldDesc>& type ) { type.Field( "strength", &ShieldDesc::strength ); }
};

struct Shield
{
    int left = 0;

    void Unpack( const ShieldDesc& description ) { left = description.strength; }

    void Pack( ShieldDesc& description ) const { description.strength = left; }

    static void Describe( TypeBuilder<Shield>& type ) { type.Field( "left", &Shield::left ); }
};

const bool s_filed = FileTypes<ShieldDesc>() &&
                     FileComponents<Velocity, Health, Label, DescribedComponentManager<Shield, ShieldDesc>>();

SharedPtr<EntityBlueprint> MakeBlueprint()
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    const auto blueprint = MakeShared<EntityBlueprint>( "ship" );
    blueprint->m_template.AddComponent<Velocity>()->value = { 1, 2, 3 };
    blueprint->m_template.AddComponent<Health>()->points = 50;
    blueprint->m_template.AddComponent<Label>()->text = "Ship";
    blueprint->m_template.AddComponent<ShieldDesc>()->strength = 5;
    return blueprint;
}

/// Adds entities to a world that has many. Between the batches they are removed again, and the events of their
/// components delivered.
template<class Spawn>
void Measure( benchmark::State& state, Spawn spawn )
{
    constexpr int cBatch = 1000;
    const SharedPtr<EntityBlueprint> blueprint = MakeBlueprint();
    World world;
    for ( int i = 0; i < 50 * cBatch; ++i )
        spawn( world, blueprint );
    Vector<Entity> entities;
    for ( auto _ : state )
    {
        for ( int i = 0; i < cBatch; ++i )
            entities.push_back( spawn( world, blueprint ) );
        state.PauseTiming();
        for ( const Entity ent : entities )
            world.RemoveEntity( ent );
        entities.clear();
        world.Update( 0, GetInlineExecutor() );
        state.ResumeTiming();
    }
    state.SetItemsProcessed( state.iterations() * cBatch );
}

/// What a blueprint's entity costs when its components are known while compiling.
void CreateByHand( benchmark::State& state )
{
    Measure( state,
        []( World& world, const SharedPtr<EntityBlueprint>& )
        {
            return world.GetStore().CreateEntityWith(
                TransformComponent(), Velocity{ { 1, 2, 3 } }, Health{ 50 }, Label{ "Ship" }, Shield{ 5 } );
        } );
}

void SpawnFromBlueprint( benchmark::State& state )
{
    Measure( state, []( World& world, const SharedPtr<EntityBlueprint>& blueprint )
        { return Vorl::SpawnFromBlueprint( world, blueprint, {} ); } );
}

BENCHMARK( CreateByHand );
BENCHMARK( SpawnFromBlueprint );

} // namespace
} // namespace Vorl
