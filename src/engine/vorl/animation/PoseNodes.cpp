#include <vorl/animation/AnimationEvalNode.h>
#include <vorl/reflection/TypeBuilder.h>

// The nodes that make still poses and combine poses. A pose has one owner, so they work in that of an input.

namespace Vorl
{

namespace
{

EvalValue SampleStill( const EvalContext& context, const SkeletalAnim& animation, float time, bool mirror )
{
    PoseHandle pose;
    SampleAnimation( pose->transforms, animation, time );
    pose->transforms.resize( context.GetSkeleton().GetBoneCount() );
    if ( mirror )
        MirrorPose( pose->transforms, context.GetSkeleton() );
    return MakeEvalValue( std::move( pose ) );
}

struct AnimationGetNeutralPoseNode : EvalNodeOf<AnimationGetNeutralPoseNode>
{
    static constexpr EvalSlot cSlots[] = { { POSE, "pose" } };

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        return MakeEvalValue( context.NewNeutralPose() );
    }
};

struct AnimationGetAnimPoseNode : EvalNodeOf<AnimationGetAnimPoseNode>
{
    static constexpr EvalSlot cSlots[] = {
        { POSE, "pose" }, { FLOAT, "t", true }, { STRING, "anim(opt)", true } };
    IdString animName;
    float time = 0;
    bool mirror = false;

    IdString GetAnimationName() const override { return animName; }

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        const float at = PullAs<float>( context, 0 ).value_or( time );
        const Optional<UtfString> name = PullAs<UtfString>( context, 1 );
        const SkeletalAnim* const animation =
            context.GetSkeleton().FindAnimationByName( name ? IdString::Unregistered( *name ) : animName );
        if ( !animation )
            return {};
        const float wrapped = std::fmod( at, animation->GetLength() );
        return SampleStill( context, *animation, std::isnan( wrapped ) ? 0 : wrapped, mirror );
    }

    static void AddFields( TypeBuilder<AnimationGetAnimPoseNode>& type )
    {
        type.Field( "anim_name", &AnimationGetAnimPoseNode::animName )
            .Attribute<ItemsSourceAttribute>( UtfString( "graph_animations" ) );
        type.Field( "time", &AnimationGetAnimPoseNode::time );
        type.Field( "mirror", &AnimationGetAnimPoseNode::mirror );
    }
};

struct AnimationGetAnimKeyFrameNode : EvalNodeOf<AnimationGetAnimKeyFrameNode>
{
    static constexpr EvalSlot cSlots[] = { { POSE, "pose" }, { INTEGER, "i", true } };
    IdString animName;
    int defaultKeyFrame = 0;

    IdString GetAnimationName() const override { return animName; }

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        const std::size_t index = PullAs<int>( context, 0 ).value_or( defaultKeyFrame );
        const SkeletalAnim* const animation = context.GetSkeleton().FindAnimationByName( animName );
        if ( !animation || index >= animation->GetKeyFrames().size() )
            return {};
        return SampleStill( context, *animation, animation->GetKeyFrames()[index].m_time, false );
    }

    static void AddFields( TypeBuilder<AnimationGetAnimKeyFrameNode>& type )
    {
        type.Field( "anim_name", &AnimationGetAnimKeyFrameNode::animName )
            .Attribute<ItemsSourceAttribute>( UtfString( "graph_animations" ) );
        type.Field( "default_key_frame", &AnimationGetAnimKeyFrameNode::defaultKeyFrame );
    }
};

struct AnimationAddTwoPoseNode : EvalNodeOf<AnimationAddTwoPoseNode>
{
    static constexpr EvalSlot cSlots[] = { { POSE, "pose" }, { POSE, "pose1" }, { POSE, "pose2" } };

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        if ( dependencies.size() != 2 )
            return {};
        Optional<PoseHandle> base = PullAs<PoseHandle>( context, 0 );
        const Optional<PoseHandle> added = PullAs<PoseHandle>(
            { context.state, context.timeStep, base ? ( *base )->transforms : context.currentPose }, 1 );
        if ( !base || !added )
            return {};
        ( *base )->Add( **added );
        return MakeEvalValue( std::move( *base ) );
    }
};

struct AnimationBlendTwoPoseNode : EvalNodeOf<AnimationBlendTwoPoseNode>
{
    static constexpr EvalSlot cSlots[] = {
        { POSE, "pose" }, { POSE, "pose1" }, { POSE, "pose2" }, { FLOAT, "t" } };

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        if ( dependencies.size() != 3 )
            return {};
        Optional<PoseHandle> from = PullAs<PoseHandle>( context, 0 );
        const Optional<PoseHandle> to = PullAs<PoseHandle>( context, 1 );
        const Optional<float> weight = PullAs<float>( context, 2 );
        if ( !from || !to || !weight )
            return {};
        float used = 0;
        ( *from )->Blend( **from, **to, KeepIfFinite( used, *weight ) );
        return MakeEvalValue( std::move( *from ) );
    }
};

} // namespace

static const bool s_filed = FileTypes<AnimationGetNeutralPoseNode, AnimationGetAnimPoseNode,
    AnimationGetAnimKeyFrameNode, AnimationAddTwoPoseNode, AnimationBlendTwoPoseNode>();

} // namespace Vorl
