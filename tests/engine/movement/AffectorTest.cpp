#include <engine/component/WorldFixture.h>

#include <support/TextForm.h>
#include <vorl/movement/AffectorComponent.h>
#include <vorl/movement/AffectorSystem.h>
#include <vorl/movement/LightAffectors.h>
#include <vorl/scene/LightComponent.h>
#include <vorl/scene/MeshComponent.h>

using namespace Vorl;
using namespace testing;

namespace
{

struct AffectorTest : WorldFixture
{
    AffectorTest() { world.AddSystem<AffectorSystem>(); }

    static AffectorComponent Read( const std::string& kind, const std::string& fields, bool isRemoved = true )
    {
        return FromText<AffectorComponent>( "AffectorLambdaDesc\n{\nremove_on_completition " +
                                            std::to_string( isRemoved ) + "\naffector_lambda\n{\n" + kind +
                                            "\n{\n" + fields + "\n}\n}\n}" );
    }

    float& FactorOf( Entity ent ) { return world.GetComponent<LightComponent>( ent )->desc.factor; }

    std::size_t CountOf( Entity ent )
    {
        return world.GetComponent<AffectorComponent>( ent )->GetAffectors().size();
    }
};

TEST_F( AffectorTest, LightsFollowTheirFormulas )
{
    const struct
    {
        const char* kind;
        const char* fields;
        float step;
        std::vector<float> factors;
        bool ends; ///< with the last of them
    } cases[] = {
        { "LightLinearAffector", "start 0\nend 10", 0.5f, { 5, 10, 10 }, true },
        { "LightLinearAffector", "start 3\nduration 0", 0, { 3 }, false },
        { "LightQuadraticAffector", "start 0\nend 10", 0.5f, { 2.5f }, false },
        { "LightFadeInOutAffector", "timer 0", 0.125f, { 0.5f, 1, 1, 1, 1, 1, 0.5f, 0 }, true },
        { "LightPulseAffector", "delta_power 0.5", 0.25f, { 1.5f, 1, 0.5f }, false },
        { "LightPerlinAffector", "steps 0\nconst_value 2", 0.5f, { 2 }, false },
        { "LightPerlinAffector", "steps 1", 0.5f, { -0.0413416f, -0.1102261f }, false },
        { "LightPerlinAffector", "steps 3\npersistance 0.5\nconst_value 1", 0.5f, { 0.9276522f }, false },
    };

    for ( const auto& [kind, fields, step, factors, ends] : cases )
    {
        const Entity lamp = Spawn( {}, LightComponent(), Read( kind, fields ) );
        for ( const float factor : factors )
        {
            EXPECT_EQ( CountOf( lamp ), 1 ) << kind;
            Run( 1, step );
            EXPECT_NEAR( FactorOf( lamp ), factor, 1e-5 ) << kind << " " << fields;
        }
        EXPECT_EQ( CountOf( lamp ), !ends ) << kind;
    }
}

TEST_F( AffectorTest, OneMayAddTheNext )
{
    struct Adding : AffectorLambda
    {
        void Update( World& world, Entity ent, float ) override
        {
            for ( int i = 0; i < 100; ++i )
                world.GetComponent<AffectorComponent>( ent )->Add( MakeUnique<AffectorLambda>(), false );
            Complete();
        }
    };

    AffectorComponent affectors;
    affectors.Add( MakeUnique<Adding>(), true );
    const Entity lamp = Spawn( {}, std::move( affectors ) );
    Run( 2, 0.5f );
    EXPECT_EQ( CountOf( lamp ), 100 );
}

TEST_F( AffectorTest, MeshesBlinkAndSizesSwing )
{
    const Entity blinking = Spawn( {}, MeshComponent(), Read( "EmissiveBlinkAffector", "time 1\npower 4" ) );
    const Entity breathing = Spawn( {}, Read( "TransformScaleAffector", "timer 0" ) );
    const auto glow = [&]
    { return world.GetComponent<MeshComponent>( blinking )->GetCustomParameters().Find( "cGlowFactor" )[0]; };
    Run( 1, 0.5f );
    EXPECT_NEAR( glow(), 5, 1e-5 );
    EXPECT_THAT( TransformOf( breathing ).local.scale, IsNear( 0.931287, 0.931287, 0.931287 ) );
    Run( 2, 0.5f );
    EXPECT_EQ( glow(), 1 );
    EXPECT_EQ( CountOf( blinking ), 0 );
}

TEST_F( AffectorTest, CompletedOnesRestOrGo )
{
    const Entity kept = Spawn( {}, LightComponent(), Read( "LightLinearAffector", "end 4", false ) );
    const Entity dark = Spawn( {}, Read( "LightPulseAffector", "timer 0" ) );
    Run( 1, 2 );
    FactorOf( kept ) = 7;
    Run( 1, 2 );
    EXPECT_EQ( FactorOf( kept ), 7 );
    EXPECT_EQ( CountOf( kept ), 1 );
    EXPECT_EQ( CountOf( dark ), 0 );
}

TEST_F( AffectorTest, CopiesAndLoadedOnesHaveTheirOwn )
{
    AffectorComponent first = Read( "LightPulseAffector", "timer 3\ncompleted 1", false );
    const AffectorComponent all[] = { first, Reloaded( first ), std::move( first ) };
    for ( const AffectorComponent& component : all )
    {
        ASSERT_EQ( component.GetAffectors().size(), 1 );
        const Affector& affector = *component.GetAffectors()[0];
        EXPECT_EQ( affector.owner, &component );
        EXPECT_FALSE( affector.removeOnCompletion );
        EXPECT_TRUE( affector.lambda->IsCompleted() );
        EXPECT_EQ( dynamic_cast<LightPulseAffector&>( *affector.lambda ).timer, 3 );
    }

    AffectorComponent().Unpack( FromText<AffectorDesc>( "AffectorLambdaDesc" ) );
    EXPECT_THAT( reports.TakeLines(), Contains( HasSubstr( "without `affector_lambda`" ) ) );
    const AffectorLambdaDesc empty;
    EXPECT_EQ( AffectorLambdaDesc( empty ).affector_lambda, nullptr );
    EXPECT_THAT( reports.TakeAssertions(), Contains( "src" ) );
}

} // namespace
