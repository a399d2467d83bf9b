#include <support/Converter.h>
#include <support/WholeFiles.h>
#include <vorl/animation/AnimationGraphComponent.h>
#include <vorl/animation/SkeletonSystem.h>
#include <vorl/component/DatabaseComponent.h>
#include <vorl/data/PTree.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/skeleton/SkeletonFile.h>
#include <vorl/state/StateMachineSystem.h>
#include <vorl/world/AnimationDesc.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/SkeletonDesc.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

#include "../../zar/concurrent/Scheduler.h"
#include "../blueprint/BlueprintTest.h"
#include "GraphTest.h"

namespace Vorl
{
namespace
{

using std::string;
using testing::ElementsAre;
using testing::HasSubstr;

string Replaced( string text, const string& old, const string& replacement )
{
    return text.replace( text.find( old ), old.size(), replacement );
}

const string& GetConvertedSkeleton()
{
    static const string s_bytes = ConvertedSample( "reed.fbx" ).Read( "reed.skeleton" );
    return s_bytes;
}

/// The reed of the samples, from the converter, with its rig, graph and script.
struct SampleReed : BlueprintTest
{
    SampleReed()
    {
        std::filesystem::copy_file( SAMPLES "reed.rig", folder / ( name + ".rig" ) );
        Write<Skeleton>( name, GetConvertedSkeleton(), ".skeleton" );
        Write<AnimationGraph>( name, graph, ".animation_graph" );
        Write<LuaScript>( name, script, ".lua" );
        world.AddSystem<StateMachineSystem>();
        world.AddSystem<SkeletonSystem>();
    }

    Entity Plant()
    {
        const Entity planted = world.CreateEntity();
        world.AddComponent<TransformComponent>( planted );
        world.AddComponent( planted, SkeletonDesc{ {}, name.c_str() } );
        world.AddComponent( planted, AnimationGraphComponent( name.c_str() ) );
        world.AddComponent( planted, StateMachineComponent( name.c_str() ) );
        return planted;
    }

    /// Saves a file that is in use anew, and lets no time pass until it is read. Answers why it was refused.
    template<class T>
    string Edit( const string& text, const char* extension )
    {
        const auto find = [&]
        { return ResourceManager::Instance()->FindResource( StringHash( name ), Vorl::GetTypeHash<T>() ); };
        const SharedPtr<Resource> old = find();
        Write<T>( name, text, extension );
        string refusal;
        for ( int tries = 0;
              tries < 10'000 && find() == old && refusal.find( "can NOT load" ) == string::npos; ++tries )
        {
            std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
            for ( const string& report : reports.TakeAssertions() )
                refusal += report;
        }
        world.Update( 0, GetInlineExecutor() );
        return refusal;
    }

    void Run( int frames, Executor& executor = GetInlineExecutor() )
    {
        for ( int i = 0; i < frames; ++i )
            world.Update( 0.125f, executor );
    }

    void SaveAndLoad()
    {
        PTree tree;
        TextSerializer writer( tree, TextSerializer::Mode::Writing );
        ASSERT_TRUE( world.Save( writer ) );
        TextSerializer reader( std::as_const( tree ) );
        ASSERT_TRUE( world.Load( reader ) );
    }

    const AnimationRuntimeState& GetState( Entity ent )
    {
        return *world.GetComponent<const AnimationGraphComponent>( ent )
                    ->running->FindLayer( "base" )
                    ->GetCurrentState();
    }

    Math::Transform GetTip( Entity ent )
    {
        return world.GetComponent<const SkeletonComponent>( ent )
            ->GetPose( SkeletonComponent::POSE_WORLD )
            .back();
    }

    const string name = testing::UnitTest::GetInstance()->current_test_info()->name();
    const string graph = ReadWholeFile( SAMPLES "reed.animation_graph" );
    const string script = ReadWholeFile( SAMPLES "reed.lua" );
    World world;
};

TEST_F( SampleReed, SwaysAndNodsWithItsLampThroughSavingAndEditing )
{
    const Entity reed = Plant();
    const Entity lamp = world.CreateEntity();
    world.AddComponent<TransformComponent>( lamp );
    world.AttachToParent( lamp, reed, "reed_3" );
    const auto lampPosition = [&]
    { return world.GetComponent<const TransformComponent>( lamp )->world.position; };
    Run( 4 );
    const Math::Vector3 bent = GetTip( reed ).position; // three joints of 15 degrees each
    EXPECT_NEAR( std::atan2( -bent.x, bent.y ), std::numbers::pi / 6, 1e-3 );
    EXPECT_EQ( lampPosition(), bent );
    EXPECT_EQ( GetState( reed ).node->GetName(), "calm" );

    Run( 3 );
    EXPECT_EQ( GetState( reed ).node->GetName(), "nodding" );
    EXPECT_EQ( GetState( reed ).GetBlendProgress(), 0.5f );
    SaveAndLoad();
    Run( 1 );
    EXPECT_EQ( GetState( reed ).pose.phase, 0.75f );
    EXPECT_EQ( lampPosition(), GetTip( reed ).position );
    EXPECT_EQ( world.GetComponent<const StateMachineComponent>( reed )->stateName, "windy" );

    Edit<AnimationGraph>(
        Replaced( graph, "anim_name nod", "anim_name nod\nspeed 0.5" ), ".animation_graph" );
    Run( 1 );
    EXPECT_EQ( GetState( reed ).pose.phase, 0.875f );
    Edit<LuaScript>( Replaced( script, ">= 2", ">= 0.25" ), ".lua" );
    Run( 1 );
    EXPECT_EQ( GetState( reed ).node->GetName(), "nodding" );
    Run( 2 );
    EXPECT_EQ( GetState( reed ).node->GetName(), "calm" );
}

TEST_F( SampleReed, GoesOnWithWhatItHadWhenAnEditBreaksAFile )
{
    const Entity reed = Plant();
    Run( 1 );
    EXPECT_THAT( Edit<AnimationGraph>( Replaced( graph, "AnimationMotionNode", "null\nAnimationMotionNode" ),
                     ".animation_graph" ),
        HasSubstr( "is empty" ) );
    EXPECT_THAT( Edit<LuaScript>( "function (", ".lua" ), HasSubstr( "expected" ) );
    EXPECT_THAT(
        Edit<Skeleton>( GetConvertedSkeleton().substr( 0, 300 ), ".skeleton" ), HasSubstr( "cut short" ) );
    Run( 6 );
    EXPECT_EQ( GetState( reed ).node->GetName(), "nodding" );

    Edit<AnimationGraph>( Replaced( graph, "name nodding", "name bowing" ), ".animation_graph" );
    EXPECT_EQ( GetState( reed ).node->GetName(), "bowing" );
}

TEST_F( SampleReed, AnUnknownBoneAndAFailingCallbackAreReportedWhileAllElseMovesOn )
{
    const Entity reed = Plant();
    Run( 1 );
    Edit<AnimationGraph>( Replaced( graph, "name base", "name base\nbone_group tail" ), ".animation_graph" );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( name + ": there is no bone tail" ) ) );
    Edit<LuaScript>( Replaced( script, "function Calm()", "function Calm() error( 'no wind' )" ), ".lua" );
    Run( 6 );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( testing::AllOf( HasSubstr( name ),
                                               HasSubstr( "no wind" ), HasSubstr( "stack traceback" ) ) ) );
    EXPECT_EQ( GetState( reed ).node->GetName(), "nodding" );
}

TEST_F( SampleReed, WithoutAGraphPlaysTheAnimationsThatItDescribes )
{
    const Entity reed = world.CreateEntity();
    world.AddComponent<TransformComponent>( reed );
    world.AddComponent( reed, SkeletonDesc{ {}, name.c_str() } );
    world.AddComponent( reed, AnimationDesc{ { { "sway", true, 0.125f, 1.5f }, { "nod" } } } );
    Run( 1 );
    SaveAndLoad();
    Run( 1 );
    const auto turn = []( Math::Vector3 axis )
    { return Math::Quaternion::FromAxis( axis, Math::Degree{ 60 } ); };
    EXPECT_NEAR(
        std::abs( Dot( GetTip( reed ).orientation, turn( { 0, 0, 1 } ) * turn( { 1, 0, 0 } ) ) ), 1, 1e-5f );
}

TEST_F( SampleReed, FollowsTheAnimationsThatItDescribesWhenTheyChange )
{
    const Entity reed = world.CreateEntity();
    world.AddComponent<TransformComponent>( reed );
    world.AddComponent( reed, SkeletonDesc{ {}, name.c_str() } );
    world.AddComponent( reed, AnimationDesc{ { { "sway" } } } );
    Run( 2 );
    const auto getPhase = [&]( const char* animation )
    {
        const auto* const layer =
            world.GetComponent<const AnimationGraphComponent>( reed )->running->FindLayer( animation );
        return layer ? layer->GetCurrentState()->pose.phase : -1;
    };
    EXPECT_EQ( getPhase( "sway" ), 0.125f );
    const std::pair<AnimationDesc::Anim, float> changes[] = { { { "sway", true, 0, 2 }, 0.25f },
        { { "nod", true, 0.125f }, 0.5f }, { { "nod", true, 0.25f }, 0.75f },
        { { "nod", true, 0.25f, -1 }, 0.5f } };
    for ( const auto& [animation, expected] : changes )
    {
        world.GetComponent<AnimationDesc>( reed )->animations = { animation };
        Run( 1 );
        EXPECT_FLOAT_EQ( getPhase( animation.animName.c_str() ), expected ) << expected;
    }
    world.RemoveComponents<AnimationDesc>( reed );
    Run( 1 );
    EXPECT_EQ( getPhase( "nod" ), -1 );
}

TEST_F( SampleReed, AMisspeltAnimationOrBoneIsToldOnce )
{
    Write<AnimationGraph>(
        "misspelt", Replaced( graph, "anim_name nod", "anim_name nodd" ), ".animation_graph" );
    for ( int i = 0; i < 2; ++i )
    {
        const Entity reed = world.CreateEntity();
        world.AddComponent<TransformComponent>( reed );
        world.AddComponent( reed, SkeletonDesc{ {}, name.c_str() } );
        world.AddComponent( reed, AnimationDesc{ { { "swya" } } } );
        world.AttachToParent( world.CreateEntity(), reed, "hed" );
        const Entity other = Plant();
        world.GetComponent<AnimationGraphComponent>( other )->desc.animation_graph_name = "misspelt";
    }
    reports.TakeLines();
    Run( 2 );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "swya" ) ) );
    const Entity late = Plant();
    Run( 1 );
    for ( const char* const bone : { "hed", "tial", "tial", "reed_3" } )
        world.AttachToParent( world.CreateEntity(), late, bone );
    const Texts lines = reports.TakeLines();
    for ( const char* const told : { "no bone hed", "no animation nodd", "no bone tial" } )
        EXPECT_THAT( lines, testing::Contains( HasSubstr( told ) ).Times( 1 ) );
    EXPECT_THAT( lines, testing::Not( testing::Contains( HasSubstr( "no bone reed_3" ) ) ) );
}

TEST_F( SampleReed, AThousandOnEightThreadsMoveAsOneAlone )
{
    const Entity alone = Plant();
    Run( 7 );
    const Math::Transform expected = GetTip( alone );
    const Scheduler scheduler( "8" );
    Vector<Entity> reeds;
    for ( int i = 0; i < 1000; ++i )
        reeds.push_back( Plant() );
    Run( 7, GetDefaultTaskExecutor() );
    for ( const Entity reed : reeds )
        ASSERT_EQ( GetTip( reed ), expected );
    for ( int i = 0; i < 500; ++i )
        world.RemoveEntity( reeds[i] );
    Edit<AnimationGraph>( Replaced( graph, "name nodding", "name bowing" ), ".animation_graph" );
    Run( 2, GetDefaultTaskExecutor() );
    EXPECT_EQ( GetState( reeds.back() ).node->GetName(), "bowing" );
}

TEST_F( SampleReed, ItsSkeletonIsReadOrRefusedWhereverItIsDamaged )
{
    const string& whole = GetConvertedSkeleton();
    int refused = 0;
    std::minstd_rand random;
    for ( std::size_t at = 0; at < std::min<std::size_t>( whole.size(), 500 ); ++at )
        for ( const string& damaged :
            { whole.substr( 0, at ), string( whole ).replace( at, 1, 1, char( random() ) ) } )
            try
            {
                Skeleton skeleton( "damaged" );
                ReadSkeleton( skeleton, { damaged.data(), damaged.size() }, {} );
                EXPECT_EQ( int( skeleton.GetBoneOrder().size() ), skeleton.GetBoneCount() );
            }
            catch ( const std::runtime_error& )
            {
                ++refused;
            }
    EXPECT_GT( refused, 480 );
}

} // namespace
} // namespace Vorl
