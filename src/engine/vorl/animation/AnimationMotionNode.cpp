#include <vorl/animation/AnimationMotionNode.h>

#include <vorl/animation/AnimationRuntimeLayer.h>
#include <vorl/reflection/Explain.h>
#include <vorl/reflection/TypeBuilder.h>

namespace Vorl
{

AnimationRuntimeState* AnimationMotionNode::CreateRuntimeState( AnimationRuntimeLayer& layer ) const
{
    return &layer.ActivateState( *this );
}

void AnimationMotionNode::MakeBlocks( AnimationRuntimeState& state ) const
{
    state.blocks.push_back( { { std::uint32_t( GetTypeHash() ), 0 }, sizeof( float ) } );
}

void AnimationMotionNode::UpdatePose( AnimationRuntimeState& state, float timeStep ) const
{
    if ( const SkeletalAnim* animation = state.layer->GetSkeleton().FindAnimationByName( animName ) )
        Playback{ *animation, blendFunction, startTime, endTime, loop, mirror }.Play(
            *state.blocks[0].Get( firstPosition ), speed * timeStep, state, state.pose );
}

void AnimationMotionNode::Describe( TypeBuilder<AnimationMotionNode>& type )
{
    Explain( type, "A state that plays one animation." );
    using Self = AnimationMotionNode;
    type.Base<AnimationStateNode>();
    type.Field( "anim_name", &Self::animName )
        .Attribute<ItemsSourceAttribute>( UtfString( "graph_animations" ) );
    type.Field( "blend_function_holder", &Self::blendFunction );
    type.Field( "loop", &Self::loop );
    type.Field( "mirror", &Self::mirror );
    type.Field( "start_time", &Self::startTime );
    type.Field( "end_time", &Self::endTime );
    type.Field( "speed", &Self::speed );
}

static const bool s_filed = FileTypes<AnimationMotionNode>();

} // namespace Vorl
