#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/AnimationDesc.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>
#include <vorl/world/WorldStatistics.h>

using namespace Vorl;

TEST( WorldStatistics, CountsCombinationsAndComponentsTheMostFrequentFirst )
{
    ReportRecorder reports;
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    World world;
    EXPECT_EQ( DumpWorldStatistics( world ),
        "Entities count: 0, Empty entities: 0\nSignatures: 0\nComponents: 0\n" );

    for ( int i = 0; i < 3; ++i )
    {
        const Entity ent = world.CreateEntity();
        world.AddComponent<TransformComponent>( ent );
        if ( i > 0 )
            world.AddComponent<AnimationDesc>( ent );
    }
    const bool isTransformFirst =
        world.GetComponentId<TransformComponent>() < world.GetComponentId<AnimationDesc>();
    EXPECT_EQ( DumpWorldStatistics( world ).c_str(),
        std::string( "Entities count: 3, Empty entities: 0\nSignatures: 2\n" ) +
            ( isTransformFirst ? "TransformComponent|AnimationDesc|" : "AnimationDesc|TransformComponent|" ) +
            " = 2\nTransformComponent| = 1\nComponents: 2\nTransformComponent: 3\nAnimationDesc: 2\n" );
}
