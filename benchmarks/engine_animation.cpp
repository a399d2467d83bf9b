// needs: zar_config pkg_ogre
#include <benchmark/benchmark.h>

#include <OgreAnimation.h>
#include <OgreAnimationState.h>
#include <OgreBone.h>
#include <OgreKeyFrame.h>
#include <OgreSkeletonInstance.h>

#include <support/Unfold.h>
#include <vorl/animation/AnimationGraphComponent.h>
#include <vorl/animation/AnimationGraphSystem.h>
#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/resource/TextResourcePlugin.h>
#include <vorl/world/RunInParallel.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{
namespace
{

constexpr int cCharacters = 1000;
constexpr int cBones = 60;
constexpr int cKeys = 31;
constexpr float cStep = 0.016f;
constexpr const char* cClips[] = { "walk", "run" };

/// A ';' is the end of a line.
constexpr char cGraph[] = R"(AnimationGraph;{;layer_vec;{;AnimationGraphLayer;{;animation_node_vec;{
    AnimationBlendTreeNode;{;end_node_idx 0;eval_node_vec;{
        AnimationBlendTwoPoseNode;{;dependency_vec;{;EvalNodeDependency;{;src_node_idx 1;}
            EvalNodeDependency;{;src_node_idx 2;};EvalNodeDependency;{;src_node_idx 3;};};}
        AnimationPlayAnimNode;{;anim_name walk;dependency_vec;{;EvalNodeDependency;{;src_node_idx 3;};};}
        AnimationPlayAnimNode;{;anim_name run;dependency_vec;{;EvalNodeDependency;{;src_node_idx 3;};};}
        AnimationConstFloatNode;{;const_value 0.5;};};};};};};})";

int GetParent( int bone )
{
    return ( bone - 1 ) / 2;
}

float GetKeyTime( int key )
{
    return float( key ) / ( cKeys - 1 );
}

Math::Quaternion GetTurn( const char* clip, int bone, int key )
{
    return Math::Quaternion::FromAxis(
        { 0, 0, 1 }, Math::Degree{ 20 * std::sin( clip[0] + bone + key * 0.2f ) } );
}

SharedPtr<Skeleton> MakeSkeleton()
{
    const auto name = []( int bone ) { return IdString( std::to_string( bone ).c_str() ); };
    Vector<Bone> bones;
    for ( int bone = 0; bone < cBones; ++bone )
        bones.push_back( { name( bone ), bone > 0 ? name( GetParent( bone ) ) : IdString() } );
    Vector<SharedPtr<SkeletalAnim>> animations;
    for ( const char* clip : cClips )
    {
        Vector<AnimKeyFrame> frames;
        for ( int key = 0; key < cKeys; ++key )
        {
            frames.push_back( { GetKeyTime( key ), {} } );
            for ( int bone = 0; bone < cBones; ++bone )
                frames.back().m_pose.push_back( { GetTurn( clip, bone, key ), {} } );
        }
        animations.push_back( MakeShared<SkeletalAnim>( clip, 1.0f, std::move( frames ) ) );
    }
    const auto skeleton = MakeShared<Skeleton>( "character" );
    skeleton->SetBones( BoneTable( bones ), BoneTransforms( cBones, Math::Transform{ {}, { 0, 1, 0 } } ) );
    skeleton->SetAnimations( std::move( animations ) );
    return skeleton;
}

/// As many workers as the argument says, while it lives.
struct Workers
{
    explicit Workers( const benchmark::State& state )
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        GetConfigVarRegistry()
            ->Find( "task_scheduler_thread_count" )
            ->SetFromString( std::to_string( state.range() ).c_str() );
        InitTaskScheduler();
    }

    ~Workers() { ShutdownTaskScheduler(); }
};

void Graphs( benchmark::State& state )
{
    const Workers workers( state );
    const std::string text = Unfold( cGraph );
    MemoryStream file;
    file.Write( text.data(), text.size() );
    const auto graph = MakeShared<AnimationGraph>();
    if ( !ReadTextResource( file, *graph ) )
        return state.SkipWithError( "the graph is refused" );
    const auto skeleton = MakeSkeleton();
    World world;
    world.AddSystem<AnimationGraphSystem>();
    for ( int i = 0; i < cCharacters; ++i )
    {
        const Entity ent = world.CreateEntity();
        world.AddComponent( ent, SkeletonComponent( skeleton ) );
        world.AddComponent( ent, InternalAnimationGraphComponent{
                                     MakeShared<AnimationRuntimeGraph>( graph, skeleton, ent.GetHash() ) } );
    }
    for ( auto _ : state )
        world.Update( cStep, GetInlineExecutor() );
}

// The measure for 8 workers: at least 0.8 of what this gains by them.
void PlainLoop( benchmark::State& state )
{
    constexpr int cGrain = 20;
    const Workers workers( state );
    const auto skeleton = MakeSkeleton();
    std::vector<BoneTransforms> models( cCharacters );
    float time = 0;
    for ( auto _ : state )
    {
        time = std::fmod( time + cStep, 1.0f );
        RunInParallel( cCharacters / cGrain,
            [&]( std::size_t part )
            {
                BoneTransforms walk, run;
                for ( std::size_t i = part * cGrain; i < ( part + 1 ) * cGrain; ++i )
                {
                    SampleAnimation( walk, *skeleton->FindAnimationByName( cClips[0] ), time );
                    SampleAnimation( run, *skeleton->FindAnimationByName( cClips[1] ), time );
                    BlendTransforms( walk, walk, run, 0.5f );
                    ComputeModelPose( models[i], *skeleton, walk );
                }
            } );
    }
}

// The measure for one worker: at most half of this.
void RenderingLibrary( benchmark::State& state )
{
    const auto master = std::make_shared<Ogre::Skeleton>( nullptr, "character", 0, "General" );
    for ( int bone = 0; bone < cBones; ++bone )
    {
        master->createBone( std::to_string( bone ), bone )->setPosition( 0, 1, 0 );
        if ( bone > 0 )
            master->getBone( GetParent( bone ) )->addChild( master->getBone( bone ) );
    }
    master->setBindingPose();
    for ( const char* clip : cClips )
    {
        Ogre::Animation* const animation = master->createAnimation( clip, 1 );
        for ( int bone = 0; bone < cBones; ++bone )
        {
            Ogre::NodeAnimationTrack* const track =
                animation->createNodeTrack( bone, master->getBone( bone ) );
            for ( int key = 0; key < cKeys; ++key )
            {
                const Math::Quaternion turn = GetTurn( clip, bone, key );
                track->createNodeKeyFrame( GetKeyTime( key ) )
                    ->setRotation( { turn.w, turn.x, turn.y, turn.z } );
            }
        }
    }

    struct Character
    {
        std::unique_ptr<Ogre::SkeletonInstance> skeleton;
        Ogre::AnimationStateSet clips;
        Ogre::Affine3 matrices[cBones];
    };

    std::vector<Character> characters( cCharacters );
    for ( Character& character : characters )
    {
        character.skeleton = std::make_unique<Ogre::SkeletonInstance>( master );
        character.skeleton->load();
        for ( const char* clip : cClips )
            character.clips.createAnimationState( clip, 0, 1, 0.5f, true );
    }
    for ( auto _ : state )
        for ( Character& character : characters )
        {
            for ( Ogre::AnimationState* clip : character.clips.getEnabledAnimationStates() )
                clip->addTime( cStep );
            character.skeleton->setAnimationState( character.clips );
            character.skeleton->_getBoneMatrices( character.matrices );
        }
}

BENCHMARK( Graphs )->Arg( 1 )->Arg( 8 )->MeasureProcessCPUTime()->UseRealTime()->Unit(
    benchmark::kMicrosecond );
BENCHMARK( PlainLoop )
    ->Arg( 1 )
    ->Arg( 8 )
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit( benchmark::kMicrosecond );
BENCHMARK( RenderingLibrary )->Unit( benchmark::kMicrosecond );

} // namespace
} // namespace Vorl
