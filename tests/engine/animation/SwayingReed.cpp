#include <gtest/gtest.h>

#include <support/Bytes.h>
#include <vorl/animation/AnimationGraph.h>
#include <vorl/animation/AnimationGraphComponent.h>
#include <vorl/animation/SkeletonSystem.h>
#include <vorl/data/PTree.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/state/StateMachineSystem.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/SkeletonDesc.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

#include "../blueprint/BlueprintTest.h"
#include "GraphTest.h"

namespace Vorl
{

namespace
{

std::string Chunk( std::uint16_t id, const std::string& body, std::size_t uncounted = 0 )
{
    return Bytes( id, std::uint32_t( body.size() + 6 - uncounted ) ) + body;
}

/// One bone, which "sway" moves from x = 0 to 1 in a second, and "bent" holds at 5.
std::string MakeSkeleton()
{
    const auto key = []( float time, float x )
    { return Chunk( 0x4110, Bytes( time, 0.f, 0.f, 0.f, 1.f, x, 0.f, 0.f ) ); };
    const auto clip = []( const std::string& name, const std::string& keys )
    { return Chunk( 0x4000, name + "\n" + Bytes( 1.f ) + Chunk( 0x4100, Bytes( short() ) + keys ) ); };
    return Bytes( short( 0x1000 ) ) + "[Serializer_v1.80]\n" +
           Chunk( 0x2000, "tip\n" + Bytes( short(), 0.f, 2.f, 0.f, 0.f, 0.f, 0.f, 1.f ), 4 ) +
           clip( "sway", key( 0, 0 ) + key( 1, 1 ) ) + clip( "bent", key( 0, 5 ) );
}

constexpr char cGraph[] = R"(AnimationGraph { layer_vec { AnimationGraphLayer { name base
    animation_node_vec {
        AnimationMotionNode { metadata { name calm; }; anim_name sway; }
        AnimationBlendTreeNode { metadata { name gust; }; end_node_idx 0; eval_node_vec {
            AnimationPlayAnimNode { anim_name bent; dependency_vec { EvalNodeDependency { src_node_idx 1; } } }
            AnimationConstFloatNode { const_value 1; } } } }
    transition_vec { AnimationStateTransitionDef { src_idx 0; dst_idx 1; duration 1
        condition { AnimationIntParamTransitionCondition { param wind; cmp 4; compare_value 1; } } } } } } })";

struct SwayingReed : BlueprintTest
{
    SwayingReed()
    {
        std::ofstream( folder / ( name + ".rig" ) )
            << Unfold( "markers { sway { wind { top 0.5; late 5.8 } } }" );
        Write<Skeleton>( name, MakeSkeleton(), ".skeleton" );
        world.AddSystem<StateMachineSystem>();
        world.AddSystem<SkeletonSystem>();
    }

    void Plant( const std::string& graph, const std::string& script )
    {
        Write<AnimationGraph>( name, Unfold( graph ), ".animation_graph" );
        Write<LuaScript>( name, script, ".lua" );
        world.AddComponent<TransformComponent>( reed );
        world.AddComponent( reed, SkeletonDesc{ {}, name.c_str() } );
        world.AddComponent( reed, AnimationGraphComponent( name.c_str() ) );
        world.AddComponent( reed, StateMachineComponent( name.c_str() ) );
    }

    /// Where the tip is afterwards.
    float Run( int frames )
    {
        for ( int i = 0; i < frames; ++i )
            world.Update( 0.125f, GetInlineExecutor() );
        const auto* bones = world.GetComponent<const SkeletonComponent>( reed );
        return bones ? bones->GetPose( SkeletonComponent::POSE_GRAPHICS )[0].position.x : -1;
    }

    const std::string name =
        testing::UnitTest::GetInstance()->current_test_info()->name(); // resources outlive a test
    World world;
    Entity reed = world.CreateEntity();
};

TEST_F( SwayingReed, ScriptHearsAMarkerAndSteersTheGraphWhichGoesOnAfterLoading )
{
    Plant( cGraph, "function AnimationMarkerReached( self, event ) database:SetInt( 'wind', 1 ) end" );
    EXPECT_NEAR( Run( 2 ), 0.25f, 1e-4f );
    const float blended = Run( 6 );
    EXPECT_TRUE( blended > 1 && blended < 5 ) << blended;

    PTree tree;
    TextSerializer writer( tree, TextSerializer::Mode::Writing );
    ASSERT_TRUE( world.Save( writer ) );
    TextSerializer reader( std::as_const( tree ) );
    ASSERT_TRUE( world.Load( reader ) );
    EXPECT_NEAR( Run( 1 ), 5, 1e-4f );
}

TEST_F( SwayingReed, ADeletedStateInTheHandsOfAScriptGivesOneReport )
{
    Plant( cGraph, R"(machine:AddState( "old", {} ); machine:AddState( "new", { enter = "Touch" } )
        local old = machine:GetState( "old" ); machine:DeleteState( "old" ); machine:ChangeState( "new" )
        function Touch() old:Exit() end)" );
    EXPECT_NEAR( Run( 3 ), 0.375f, 1e-4f );
    const Texts faults = reports.TakeAssertions();
    ASSERT_EQ( faults.size(), 1u );
    EXPECT_NE( faults[0].find( "the object is gone" ), std::string::npos ) << faults[0];
}

TEST_F( SwayingReed, ASkeletonCutShortGivesOneReport )
{
    Write<Skeleton>( "stub", MakeSkeleton().substr( 0, 100 ), ".skeleton" );
    world.AddComponent( reed, SkeletonDesc{ {}, "stub" } );
    EXPECT_EQ( Run( 3 ), -1 );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
}

TEST_F( SwayingReed, AWireThatLeadsBackGivesOneReport )
{
    std::string graph = cGraph;
    graph.replace( graph.find( "src_node_idx 1" ), 14, "src_node_idx 0" );
    Plant( graph, "database:SetInt( 'wind', 1 )" );
    EXPECT_NEAR( Run( 12 ), 0, 1e-4f );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
}

TEST_F( SwayingReed, MarkersThatNeverComeAndAnimationsWithoutBonesAreTold )
{
    Plant( cGraph, "" );
    Write<AnimationGraph>( "waiting",
        Unfold( "AnimationGraph { layer_vec { AnimationGraphLayer { name base; animation_node_vec {" +
                Motion( "calm", "sway" ) + Motion( "gust", "bent" ) + "} transition_vec {" +
                Way( 0, 1, "condition { AnimationMarkerReachedTransitionCondition { marker_name tpo } }" ) +
                "}}}}" ),
        ".animation_graph" );
    world.GetComponent<AnimationGraphComponent>( reed )->desc.animation_graph_name = "waiting";
    EntityTemplate boneless;
    boneless.AddComponent<AnimationGraphComponent>();
    for ( int i = 0; i < 2; ++i )
        SpawnFromTemplate( world, boneless, {} );
    Run( 2 );
    const Texts lines = reports.TakeLines();
    for ( const char* const told : { "no skeleton", "no marker tpo", "the marker late" } )
        EXPECT_THAT( lines, testing::Contains( testing::HasSubstr( told ) ).Times( 1 ) );
}

TEST_F( SwayingReed, ALampHangsAtABoneAndTheGraphOutlivesASyntaxError )
{
    Plant( cGraph, "function (" );
    const Entity lamp = world.CreateEntity();
    world.AddComponent<TransformComponent>( lamp );
    world.AttachToParent( lamp, reed, "tip" );
    Run( 2 );
    EXPECT_EQ(
        world.GetComponent<const TransformComponent>( lamp )->world.position, Math::Vector3( 0.25f, 2, 0 ) );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
}

} // namespace

} // namespace Vorl
