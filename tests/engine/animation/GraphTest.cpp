#include "GraphTest.h"

#include <vorl/io/MemoryStream.h>
#include <vorl/resource/TextResourcePlugin.h>

namespace Vorl
{

using std::string;
using std::to_string;

Wired Number( float value )
{
    return { "ConstFloat", "const_value " + to_string( value ) };
}

string Node( const string& type, const string& name, const string& fields )
{
    return "Animation" + type + "Node { metadata { name " + name + "}" + fields + "}";
}

string Motion( const string& name, const string& animation, const string& fields )
{
    return Node( "Motion", name, "anim_name " + animation + ";" + fields );
}

/// Answers the node's index.
static string Flatten( const Wired& node, string& text, int& count )
{
    string wires;
    for ( const Wired& input : node.inputs )
        wires += "EvalNodeDependency { src_node_idx " + Flatten( input, text, count ) + "}";
    text += Node( node.type, "node", node.fields + ";dependency_vec {" + wires + "}" );
    return to_string( count++ );
}

string Tree( const Wired& end )
{
    string nodes;
    int count = 0;
    const string index = Flatten( { "End", "", { end } }, nodes, count );
    return Node( "BlendTree", "tree", "end_node_idx " + index + ";eval_node_vec {" + nodes + "}" );
}

string Way( int from, int to, const string& fields )
{
    return "AnimationStateTransitionDef { src_idx " + to_string( from ) + ";dst_idx " + to_string( to ) +
           ";" + fields + "}";
}

string When( const string& parameter )
{
    return "condition { AnimationIntParamTransitionCondition { cmp 4; compare_value 1; param " + parameter +
           "}}";
}

string States( const string& nodes, const string& ways )
{
    return "animation_node_vec {" + nodes + "} transition_vec {" + ways + "}";
}

string Layer( const string& name, const string& fields )
{
    return "AnimationGraphLayer { name " + name + ";" + fields + "}";
}

GraphTest::GraphTest()
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    using Math::Transform;
    const auto at = []( float x, float y = 0 ) { return Transform{ {}, { x, y, 0 } }; };
    const auto still = []( const char* name, const BoneTransforms& pose ) {
        return MakeShared<SkeletalAnim>( name, 0.0f, Vector<AnimKeyFrame>{ { 0, pose } } );
    };
    skeleton = MakeShared<Skeleton>( "test" );
    skeleton->SetBones( BoneTable( { { "root", {} }, { "left", "root" }, { "right", "root" } } ),
        { at( 0 ), at( 1 ), at( -1 ) } );
    skeleton->SetMirror( 0, { { 1, 2 } } );
    skeleton->SetAnimations(
        { MakeShared<SkeletalAnim>( "ramp", 1.0f,
              Vector<AnimKeyFrame>{ { 0, { at( 0 ) } }, { 1, { at( 1 ) } } },
              Vector<AnimEventTrack>{ { "track", { { 0.25f, "a" }, { 0.75f, "b" } } } } ),
            still( "five", { at( 5 ) } ), still( "nine", { at( 9 ) } ),
            still( "lift", { at( 3 ), at( 0, 2 ) } ) } );
}

bool GraphTest::Start( const string& layers, const string& declarations )
{
    const string text =
        Unfold( "AnimationGraph { layer_vec {" + layers + "} param_decl {" + declarations + "}}" );
    MemoryStream file;
    file.Write( text.data(), text.size() );
    graph = MakeShared<AnimationGraph>();
    markers.clear();
    if ( !ReadTextResource( file, *graph ) )
        return false;
    Resume( {} );
    return true;
}

void GraphTest::Resume( const AnimationGraphInstanceDesc& start )
{
    running = MakeUnique<AnimationRuntimeGraph>( graph, skeleton, 0, start );
    running->parameters = &values;
    running->listeners.Add( *this );
}

float GraphTest::Run( int frames, float seconds )
{
    for ( int i = 0; i < frames; ++i )
        running->Update( seconds );
    return running->GetPose()[0].position.x;
}

string GraphTest::GetPath() const
{
    string path;
    const AnimationGraphLayerInstanceDesc layer = running->FindLayer( "base" )->Capture();
    for ( const auto& name : layer.state_path )
        path.append( path.empty() ? "" : "/" ).append( name.View() );
    return path;
}

} // namespace Vorl
