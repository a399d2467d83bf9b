#include <vorl/animation/AnimationEvalNode.h>
#include <vorl/animation/Playback.h>
#include <vorl/reflection/TypeBuilder.h>

// The nodes that play over time.

namespace Vorl
{

namespace
{

struct AnimationPlayAnimNode : RememberingNodeOf<AnimationPlayAnimNode, 1>
{
    static constexpr EvalSlot cSlots[] = { { POSE, "pose" }, { FLOAT, "speed" } };
    IdString animName;
    AnimationBlendFunctionHolder blendFunction;
    bool normalize = false; ///< the speed counts whole animations a second
    bool mirror = false;
    bool looped = true;

    IdString GetAnimationName() const override { return animName; }

    virtual void ChooseWindow( Playback& ) const {}

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        const Optional<float> speed = PullAs<float>( context, 0 );
        const SkeletalAnim* const animation = context.GetSkeleton().FindAnimationByName( animName );
        if ( !speed || !animation )
            return {};
        Playback playback{
            .animation = *animation, .shape = blendFunction, .isLooped = looped, .isMirrored = mirror };
        ChooseWindow( playback );
        PoseHandle pose;
        playback.Play( *Remember( context, Playback::cNotStarted ),
            *speed * context.timeStep * ( normalize ? animation->GetLength() : 1 ), context.state, *pose );
        return MakeEvalValue( std::move( pose ) );
    }

    static void AddFields( TypeBuilder<AnimationPlayAnimNode>& type )
    {
        type.Field( "anim_name", &AnimationPlayAnimNode::animName )
            .Attribute<ItemsSourceAttribute>( UtfString( "graph_animations" ) );
        type.Field( "blend_funtion", &AnimationPlayAnimNode::blendFunction );
        type.Field( "normalize", &AnimationPlayAnimNode::normalize );
        type.Field( "mirror", &AnimationPlayAnimNode::mirror );
        type.Field( "looped", &AnimationPlayAnimNode::looped );
    }
};

float FindMarkerTime( const SkeletalAnim& animation, const UtfString& name, float otherwise )
{
    for ( const AnimEventTrack& track : animation.GetEventTracks() )
        for ( const AnimEvent& marker : track.m_events )
            if ( !name.empty() && marker.m_name == name )
                return marker.m_time;
    return otherwise;
}

struct AnimationPlayMarkedAnimNode : EvalNodeOf<AnimationPlayMarkedAnimNode, AnimationPlayAnimNode, 1>
{
    UtfString startMarker;
    UtfString endMarker;

    void ChooseWindow( Playback& playback ) const override
    {
        playback.start = FindMarkerTime( playback.animation, startMarker, playback.start );
        playback.end = FindMarkerTime( playback.animation, endMarker, playback.end );
    }

    static void AddFields( auto& type )
    {
        type.Field( "start_marker", &AnimationPlayMarkedAnimNode::startMarker );
        type.Field( "end_marker", &AnimationPlayMarkedAnimNode::endMarker );
    }
};

/// Goes from one pose over a second to a third, and starts over.
struct AnimationPlayComposedAnim3Node : RememberingNodeOf<AnimationPlayComposedAnim3Node, 1>
{
    static constexpr EvalSlot cSlots[] = {
        { POSE, "pose" }, { POSE, "pose1" }, { POSE, "pose2" }, { POSE, "pose3" }, { FLOAT, "t" } };
    float time1 = 0;
    float time2 = 0.5f;
    float time3 = 1;
    AnimationBlendFunctionHolder blendFunction1;
    AnimationBlendFunctionHolder blendFunction2;

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        if ( dependencies.size() != 4 )
            return {};
        const Optional<PoseHandle> poses[] = { PullAs<PoseHandle>( context, 0 ),
            PullAs<PoseHandle>( context, 1 ), PullAs<PoseHandle>( context, 2 ) };
        const Optional<float> speed = PullAs<float>( context, 3 );
        if ( !poses[0] || !poses[1] || !poses[2] || !speed )
            return {};
        float& time = *Remember( context );
        KeepIfFinite( time, std::fmod( time + *speed * context.timeStep, time3 - time1 ) );
        PoseHandle pose;
        if ( time >= time1 && time < time2 )
            pose->Blend( **poses[0], **poses[1], blendFunction1( ( time - time1 ) / ( time2 - time1 ) ) );
        else if ( time >= time2 && time < time3 )
            pose->Blend( **poses[1], **poses[2], blendFunction2( ( time - time2 ) / ( time3 - time2 ) ) );
        return MakeEvalValue( std::move( pose ) );
    }

    static void AddFields( auto& type )
    {
        using Self = AnimationPlayComposedAnim3Node;
        type.Field( "key_frame_time_1", &Self::time1 );
        type.Field( "key_frame_time_2", &Self::time2 );
        type.Field( "key_frame_time_3", &Self::time3 );
        type.Field( "blend_funtion1", &Self::blendFunction1 );
        type.Field( "blend_funtion2", &Self::blendFunction2 );
    }
};

} // namespace

static const bool s_filed =
    FileTypes<AnimationPlayAnimNode, AnimationPlayMarkedAnimNode, AnimationPlayComposedAnim3Node>();

} // namespace Vorl
