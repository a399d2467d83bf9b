#include <engine/blueprint/BlueprintTest.h>

#include <samples/healing/HealingSystem.h>
#include <samples/healing/HealthComponent.h>
#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/world/World.h>

using namespace Vorl;

using HealingTest = BlueprintTest;

TEST_F( HealingTest, AnEntityFromAFileIsMendedByWhatAnotherFileSays )
{
    Write<Remedy>( "herb", "Remedy\n{\nstrength 4\n}\n", ".remedy" );
    Write( "patient", R"(EntityBlueprint
{
    components
    {
        HealthComponent
        {
            remedy "herb"
            points 10
        }
    }
}
)" );
    World world;
    world.AddSystem<HealingSystem>();
    const Entity patient = SpawnFromBlueprint( world, "patient", {} );
    world.Update( 0.5f, GetInlineExecutor() );
    EXPECT_FLOAT_EQ( world.GetComponent<const HealthComponent>( patient )->points, 12 );
}
