#include <vorl/data/PTree.h>
#include <vorl/serialization/TextSerializer.h>

#include "GraphTest.h"

namespace Vorl
{
namespace
{

using Machines = GraphTest;
using std::string;

const string cFiveAndNine = Motion( "five", "five" ) + Motion( "nine", "nine" );

string Condition( const string& type, const string& fields = {} )
{
    return "Animation" + type + "TransitionCondition {" + fields + "}";
}

string Reference( const string& layer, const string& state )
{
    return Node( "StateReference", "ref", "layer_name " + layer + ";state_name " + state );
}

TEST_F( Machines, ConditionsPassInTheirFrame )
{
    values.Set( "count", 3 );
    values.Set( "gust", 0.5f );
    values.Set( "mood", UtfString( "calm" ) );
    const string declarations =
        "FloatParamDecl { param_name gust; default 9 } BoolParamDecl { param_name count } IntParamDecl { "
        "param_name idle; default 2 }"
        "StringMapperParamDecl { param_name word; observed_param_name nothing; default no }"
        "ConditionalParamDecl { param_name always; condition {" +
        Condition( "True" ) + "}}";
    constexpr int cNever = 0;
    const auto count = []( int cmp, int value )
    {
        return Condition( "IntParam",
            "param count; cmp " + std::to_string( cmp ) + ";compare_value " + std::to_string( value ) );
    };
    const string both = "conditions {" + Condition( "True" ) + Condition( "State", "max_time 0.5" ) + "}";
    const std::pair<string, int> cases[] = { { Condition( "True" ), 1 }, { count( 0, 3 ), cNever },
        { count( 0, 4 ), 1 }, { count( 1, 3 ), 1 }, { count( 2, 3 ), cNever }, { count( 2, 2 ), 1 },
        { count( 3, 3 ), 1 }, { count( 4, 3 ), 1 }, { count( 5, 3 ), cNever }, { count( 6, 3 ), cNever },
        { Condition( "FloatParam", "param gust; compare_value 1" ), 1 },
        { Condition( "IntParam", "param idle; cmp 4; compare_value 2" ), 1 },
        { Condition( "IntParam", "param nothing; cmp 5" ), cNever },
        { Condition( "BoolParam", "param count; cmp 4; compare_value 1" ), 1 },
        { Condition( "BoolParam", "param always; cmp 4; compare_value 1" ), 1 },
        { Condition( "StringParam", "param mood; cmp 4; compare_value calm" ), 1 },
        { Condition( "StringParam", "param word; cmp 4; compare_value no" ), 1 },
        { Condition( "Param", "param count; cmp 4; value { type_hash " +
                                  std::to_string( std::uint32_t( Vorl::GetTypeHash<int>() ) ) +
                                  "; value 3 }" ),
            1 },
        { Condition( "Param", "param count; cmp 4; value { type_hash bool; value 1 }" ), 1 },
        { Condition( "And", both ), 4 }, { Condition( "Or", both ), 1 },
        { Condition( "MarkerReached", "marker_name b" ), 7 }, { Condition( "State", "condition 1" ), 9 },
        { "AnimationStateActiveCondition { layer_name base; state_name ramp }", 1 },
        { "AnimationStateActiveCondition { layer_name base; state_name ramp; active 0 }", cNever } };
    for ( const auto& [condition, expected] : cases )
    {
        ASSERT_TRUE( Start( Layer( "base", States( Motion( "ramp", "ramp", "loop 0" ) + cFiveAndNine,
                                               Way( 0, 1, "condition {" + condition + "}" ) ) ),
            declarations ) )
            << condition;
        int frame = 1;
        while ( frame < 12 && Run( 1 ) != 5 )
            ++frame;
        EXPECT_EQ( frame < 12 ? frame : cNever, expected ) << condition;
    }
}

TEST_F( Machines, BlendInTheOrderOfEntryAndAStateBeingLeftFreezesPastItsThreshold )
{
    ASSERT_TRUE( StartStates( Motion( "ramp", "ramp", "evaluate_blend_threshold 0.25" ) + cFiveAndNine,
        Way( 0, 1, "duration 1" ) + Way( 1, 2, "duration 0.5; blend_function_type 1;" + When( "go" ) ) ) );
    EXPECT_FLOAT_EQ( Run( 5 ), std::lerp( 0.375f, 5.0f, 0.5f ) );
    values.Set( "go", 1 );
    EXPECT_FLOAT_EQ( Run( 3 ), std::lerp( std::lerp( 0.375f, 5.0f, 0.875f ), 9.0f, 0.25f ) );
    EXPECT_EQ( Run( 2 ), 9 );
}

TEST_F( Machines, MarkersAreHeardFromTheFirstMomentOfABlendAndOnlyOnce )
{
    const string ramp = Motion( "ramp", "ramp" );
    const string five = Motion( "five", "five" );
    const string blend = Way( 0, 1, "duration 1" );
    const string echo = Layer( "echo", States( Node( "PoseReference", "echo", "reference_layer base" ) ) );
    const std::pair<string, const char*> cases[] = { { Layer( "base", States( five + ramp, blend ) ), "ab" },
        { Layer( "base", States( ramp + five, blend ) ), "a" },
        { Layer( "base", States( ramp + ramp, blend ) ), "aab" },
        { Layer( "base", States( ramp ) ) + echo, "ab" }, { echo + Layer( "base", States( ramp ) ), "ab" },
        { Layer( "base", "emit_marker_events 0;" + States( ramp ) ) + echo, "ab" } };
    for ( const auto& [layers, expected] : cases )
    {
        ASSERT_TRUE( Start( layers ) );
        Run( 7 );
        EXPECT_EQ( markers, expected ) << layers;
    }
}

TEST_F( Machines, LayersThatShowEachOtherHandAMarkerOnOnlyOnce )
{
    const auto showing = []( const string& layer )
    { return Node( "PoseReference", "echo", "reference_layer " + layer ); };
    const auto silent = []( const string& name, const string& states )
    { return Layer( name, "emit_marker_events 0;" + states ); };
    const string taps = States( Motion( "ramp", "ramp" ) + showing( "arm" ),
        Way( 0, 1, "duration 1;" + When( "block" ) ) + Way( 1, 0, "duration 1;" + When( "rest" ) ) );
    for ( const char* shown : { "body", "hand" } )
    {
        ASSERT_TRUE( Start( silent( "body", taps ) + silent( "arm", States( showing( shown ) ) ) +
                            silent( "hand", States( showing( "body" ) ) ) +
                            Layer( "base", States( showing( "arm" ) ) ) ) );
        for ( const char* tap : { "none", "block", "rest", "block", "rest", "none" } )
        {
            values.Set( tap, 1 );
            Run( 3, 0.0625f );
            values.RemoveKey( tap );
        }
        EXPECT_EQ( markers, "aaa" ) << shown;
    }
}

TEST_F( Machines, LayersOfOneNameKeepTheirOwnStates )
{
    const auto layer = []( const string& parameter )
    { return Layer( "\"\"", States( cFiveAndNine, Way( 0, 1, When( parameter ) ) ) ); };
    ASSERT_TRUE( Start( layer( "walk" ) + layer( "attack" ) ) );
    values.Set( "walk", 1 );
    EXPECT_EQ( Run( 1 ), 5 );
    Resume( running->Capture() );
    EXPECT_EQ( Run( 1 ), 5 );
}

TEST_F( Machines, TimeKeepsItsFractions )
{
    ASSERT_TRUE(
        StartStates( cFiveAndNine, Way( 0, 1, "condition {" + Condition( "State", "max_time 1" ) + "}" ) ) );
    for ( int i = 0; i < 143; ++i )
    {
        ASSERT_EQ( Run( 1, 1 / 144.0f ), 5 );
        Resume( running->Capture() );
    }
    EXPECT_EQ( Run( 2, 1 / 144.0f ), 9 );
}

TEST_F( Machines, AreEnteredAndLeftOverAndOverAlsoAfterResuming )
{
    const string plain = Node( "StateMachine", "plain",
        States( cFiveAndNine + Node( "Exit", "exit" ),
            Way( 0, 1, When( "next" ) ) + Way( 1, 2, When( "leave" ) ) ) );
    const string entered = Node(
        "StateMachine", "entered", States( Node( "Entry", "entry" ) + plain, Way( 0, 1 ) + Way( 1, 0 ) ) );
    ASSERT_TRUE( Start(
        Layer( "base", States( Motion( "idle", "ramp" ) + plain + entered + Reference( "other", "plain" ),
                           Way( 0, 1, When( "in" ) ) + Way( 0, 2, When( "deep" ) ) +
                               Way( 0, 3, When( "refer" ) ) + Way( 1, 0, When( "out" ) + "authoritative 1" ) +
                               Way( 2, 0, When( "out" ) + "authoritative 1" ) +
                               Way( 3, 0, When( "out" ) + "authoritative 1" ) ) ) +
        Layer( "other", States( Motion( "rest", "five" ) + plain ) ) ) );
    const std::pair<const char*, const char*> steps[] = { { "in", "base/plain/five" },
        { "next", "base/plain/nine" }, { "out", "base/idle" }, { "in", "base/plain/five" },
        { "next", "base/plain/nine" }, { "leave", "base/idle" }, { "deep", "base/entered/plain/five" },
        { "next", "base/entered/plain/nine" }, { "leave", "base/entered/plain/five" }, { "out", "base/idle" },
        { "refer", "base/ref/plain/five" }, { "next", "base/ref/plain/nine" }, { "leave", "base/idle" },
        { "refer", "base/ref/plain/five" }, { "out", "base/idle" } };
    for ( const bool resumes : { false, true } )
        for ( const auto& [parameter, path] : steps )
        {
            values.Set( parameter, 1 );
            Run( 1 );
            values.RemoveKey( parameter );
            if ( resumes )
                Resume( running->Capture() );
            ASSERT_EQ( GetPath(), path ) << parameter;
        }
}

TEST_F( Machines, ResumeAmongStatesOfOneNameAndWithTheMarkerJustPassed )
{
    ASSERT_TRUE(
        StartStates( Motion( "same", "five" ) + Motion( "same", "nine" ), Way( 0, 1, When( "next" ) ) ) );
    values.Set( "next", 1 );
    Run( 1 );
    Resume( running->Capture() );
    EXPECT_EQ( Run( 1 ), 9 );

    const string once = Motion( "once", "ramp", "loop 0" );
    ASSERT_TRUE( StartStates( once + Motion( "nine", "nine" ),
        Way( 0, 1, "condition {" + Condition( "MarkerReached", "marker_name b" ) + "}" ) ) );
    while ( markers.find( 'b' ) == markers.npos )
        Run( 1 );
    Resume( running->Capture() );
    EXPECT_EQ( Run( 1 ), 9 );

    ASSERT_TRUE( StartStates( once + Motion( "nine", "nine" ),
        Way( 0, 1, "condition {" + Condition( "State", "condition 1" ) + "}" ) ) );
    Run( 8 );
    EXPECT_TRUE( running->FindLayer( "base" )->GetCurrentState()->isCompleted );
    Resume( running->Capture() );
    EXPECT_EQ( Run( 1 ), 9 );

    ASSERT_TRUE( Start( Layer( "base", States( Reference( "other", "in" ) ) ) +
                        Layer( "other", States( Node( "Entry", "in" ) + cFiveAndNine, Way( 0, 2 ) ) ) ) );
    Run( 1 );
    Resume( running->Capture() );
    EXPECT_EQ( GetPath(), "base/ref/nine" );
}

TEST_F( Machines, WaysThatLeadNowhereAreTold )
{
    for ( const string& way : { Way( 7, 0 ), Way( 0, 7 ), Way( 0, 1, When( "b" ) ) } )
    {
        ASSERT_TRUE( StartStates( cFiveAndNine, Way( 0, 1, When( "a" ) ) + way ) );
        EXPECT_THAT( reports.TakeAssertions(), testing::SizeIs( 1 ) ) << way;
    }
}

TEST_F( Machines, LayersConcernTheirBonesInTheirWay )
{
    const struct
    {
        string fields;
        float rootX;
        float leftY;
    } cases[] = { { "", 3, 2 }, { "blend_type 1", 8, 2 }, { "blend_type 2", 4, 1 },
        { "bone_group left", 5, 2 }, { "bone_group right", 5, 0 }, { "bone_group root", 3, 2 } };

    for ( const auto& upper : cases )
    {
        ASSERT_TRUE( Start( Layer( "base", States( cFiveAndNine ) ) +
                            Layer( "upper", upper.fields + ";" + States( Motion( "lift", "lift" ) ) ) ) );
        EXPECT_EQ( Run( 1 ), upper.rootX ) << upper.fields;
        EXPECT_EQ( running->GetPose()[1].position.y, upper.leftY ) << upper.fields;
    }
    ASSERT_TRUE( Start(
        Layer( "base", States( Node( "PoseReference", "echo", "reference_layer later" ) ) ) +
        Layer( "later", "bone_group left; emit_marker_events 0;" + States( Motion( "ramp", "ramp" ) ) ) ) );
    EXPECT_EQ( Run( 2 ), 0.125f );
}

TEST_F( Machines, WhatIsMissingOrLeadsBackIsReportedOnceAndThenAbsent )
{
    const auto leadingTo = []( const string& node, const string& ways = {} )
    { return Layer( "base", States( Motion( "five", "five" ) + node, Way( 0, 1 ) + ways ) ); };
    const auto above = []( const string& fields )
    { return Layer( "base", States( cFiveAndNine ) ) + Layer( "upper", fields ); };
    const auto when = []( const string& condition )
    { return Layer( "base", States( cFiveAndNine, Way( 0, 1, "condition {" + condition + "}" ) ) ); };
    const auto isSet = []( const string& parameter )
    { return Condition( "BoolParam", "param " + parameter + "; cmp 4; compare_value 1" ); };
    const Wired neutral = { "GetNeutralPose" };
    const Wired goal = { "GetVectorParam", "param_name goal" };
    string doubling = Node( "GetNeutralPose", "0" );
    string asking = "BoolParamDecl { param_name p0; default 1 }";
    for ( int i = 0; i < 40; ++i )
    {
        const string wire = "EvalNodeDependency { src_node_idx " + std::to_string( i ) + "}";
        doubling += Node( "AddTwoPose", std::to_string( i + 1 ), "dependency_vec {" + wire + wire + "}" );
        const string asked = isSet( "p" + std::to_string( i ) );
        asking += "ConditionalParamDecl { param_name p" + std::to_string( i + 1 ) + "; condition {" +
                  Condition( "And", "conditions {" + asked + asked + "}" ) + "}}";
    }
    values.Set( "given", 1 );
    const std::pair<string, string> cases[] = { { leadingTo( "" ), "" },
        { leadingTo( Node( "Exit", "exit" ) ), "" }, { leadingTo( Node( "StateMachine", "hollow" ) ), "" },
        { leadingTo( Node( "Entry", "entry" ) ), "" },
        { leadingTo( Node( "Entry", "entry" ), Way( 1, 1 ) ), "" },
        { leadingTo( Reference( "base", "ref" ) ), "" }, { leadingTo( Reference( "nowhere", "five" ) ), "" },
        { leadingTo( Node( "StateMachine", "shut", States( Node( "Exit", "exit" ) ) ) ), "" },
        { leadingTo( Node( "StateMachine", "round", States( Node( "Exit", "exit" ) ) ), Way( 1, 1 ) ), "" },
        { above( "start_node_idx 7;" + States( cFiveAndNine ) ), "" },
        { above( "bone_group tail;" + States( Motion( "nine", "nine" ) ) ), "" },
        { above( States( Tree( { "LookAt", "ik_bone tail", { goal } } ) ) ), "" },
        { above( States( Tree( { "MoveTo", "ik_bone root", { goal } } ) ) ), "" },
        { above( "blend_type 1;" + States( Tree( { "MakeTransform", "bone_name tail" } ) ) ), "" },
        { above( States( Node( "PoseReference", "echo", "reference_layer upper" ) ) ), "" },
        { above( States( Node( "BlendTree", "tree",
              "end_node_idx 0; eval_node_vec {" +
                  Node( "End", "end", "dependency_vec { EvalNodeDependency { src_node_idx 4 } }" ) +
                  "}" ) ) ),
            "" },
        { above( States( Node( "BlendTree", "tree", "end_node_idx 40; eval_node_vec {" + doubling + "}" ) ) ),
            "" },
        { above( States( Tree( { "PlayAnim", "anim_name ramp" } ) ) ), "" },
        { above( States( Tree( { "PlayAnim", "anim_name ramp", { neutral } } ) ) ), "" },
        { above( States( Tree( { "AddTwoPose", "", { neutral, neutral, neutral } } ) ) ), "" },
        { above( States( Tree( Number( 1 ) ) ) ), "" },
        { above( States( Motion( "five", "five", "blend_function_holder { funtion_type 6 }" ) ) ), "" },
        { Layer( "base", States( cFiveAndNine, Way( 1, 0, "blend_function_type 70" ) ) ), "" },
        { when( Condition( "FloatParam", "param given; cmp 5" ) ), "FloatParamDecl { param_name given }" },
        { when( Condition( "FloatParam", "param given; cmp 5" ) ), "" },
        { when( "AnimationStateActiveCondition { layer_name bace; state_name nine }" ), "" },
        { when( Condition(
              "And", "conditions { AnimationStateActiveCondition { layer_name base; state_name nien }}" ) ),
            "" },
        { when( isSet( "p40" ) ), asking },
        { when( isSet( "go" ) ), "ConditionalParamDecl { param_name go }" },
        { when( Condition( "StringParam", "param go" ) ),
            "StringMapperParamDecl { param_name go; observed_param_name go }" } };
    for ( const auto& [layers, declarations] : cases )
    {
        SCOPED_TRACE( layers + declarations );
        ASSERT_TRUE( Start( layers, declarations ) );
        EXPECT_EQ( Run( 3 ), 5 );
        EXPECT_EQ( GetPath(), "base/five" );
        EXPECT_THAT( reports.TakeAssertions(), testing::SizeIs( 1 ) );
    }
}

TEST_F( Machines, AnEmptyEntryOrAnEvaluationNodeAmongTheStatesRefusesTheFile )
{
    const auto base = []( const string& nodes, const string& ways = {} )
    { return Layer( "base", States( nodes, ways ) ); };
    for ( const string empty : { "Unknown {}", "null" } )
        for ( const auto& [layers, declarations] : { std::pair<string, string>{ empty, "" },
                  { base( cFiveAndNine ), empty }, { base( cFiveAndNine + empty ), "" },
                  { base( Node( "BlendTree", "tree", "eval_node_vec {" + empty + "}" ) ), "" },
                  { base( cFiveAndNine,
                        Way( 0, 1, "condition {" + Condition( "Or", "conditions {" + empty + "}" ) + "}" ) ),
                      "" },
                  { base( Node( "ConstFloat", "number" ) ), "" } } )
        {
            EXPECT_FALSE( Start( layers, declarations ) ) << layers;
            EXPECT_THAT( reports.TakeAssertions(), testing::SizeIs( 1 ) ) << layers;
        }
}

TEST_F( Machines, AWrittenGraphRunsAsTheOneThatWasRead )
{
    ASSERT_TRUE(
        Start( Layer( "base",
                   "start_node_idx 1;" +
                       States( Node( "StateMachine", "inner", States( cFiveAndNine ) ) +
                                   Tree( { "PlayAnim", "anim_name ramp", { Number( 2 ) } } ),
                           Way( 1, 0,
                               "duration 1; blend_function_type 2; condition {" +
                                   Condition( "And",
                                       "conditions {" +
                                           Condition( "FloatParam", "param gust; compare_value 3" ) + "}" ) +
                                   "}" ) ) ),
            "FloatParamDecl { param_name gust; default 2 }" ) );
    const float expected = Run( 3 );
    EXPECT_FLOAT_EQ( expected, std::lerp( 0.75f, 5.0f, 0.125f ) );
    const Type& type = *GetTypeRegistry().GetType<AnimationGraph>();
    PTree tree;
    ASSERT_TRUE( TextSerializer( tree, TextSerializer::Mode::Writing ).SerializeObject( type, graph.get() ) );
    graph = MakeShared<AnimationGraph>();
    ASSERT_TRUE( TextSerializer( std::as_const( tree ) ).SerializeObject( type, graph.get() ) );
    Resume( {} );
    EXPECT_EQ( Run( 3 ), expected );
}

} // namespace
} // namespace Vorl
