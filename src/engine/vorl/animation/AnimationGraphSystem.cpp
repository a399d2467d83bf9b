#include <vorl/animation/AnimationGraphSystem.h>

#include <vorl/animation/AnimationGraphComponent.h>
#include <vorl/component/AnimationEvents.h>
#include <vorl/component/DatabaseComponent.h>
#include <vorl/config/ConfigVariable.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

static ConfigVariable<int> s_tracedEntity( "trace_entity_animation_transitions", 4, 0 );

void AnimationGraphSystem::Init( World& world )
{
    SetAccess(
        world.GetSignature<AnimationGraphComponent, InternalAnimationGraphComponent, SkeletonComponent>(),
        world.GetSignature<DatabaseComponent>() );
}

void AnimationGraphSystem::Update( float deltaTime )
{
    constexpr int cGrain = 16;
    GetWorld().VisitParallel<InternalAnimationGraphComponent, SkeletonComponent>(
        [&]( Entity ent, InternalAnimationGraphComponent& internal, SkeletonComponent& bones )
        {
            AnimationRuntimeGraph& graph = *internal.running;
            if ( !graph.listeners.Contains( *this ) )
                graph.listeners.Add( *this );
            const auto* const values = GetWorld().GetComponent<const DatabaseComponent>( ent );
            graph.parameters = values ? &values->GetDatabase() : nullptr;
            graph.Update( deltaTime );
            graph.parameters = nullptr;
            ComputeModelPose(
                bones.GetPose( SkeletonComponent::POSE_MODEL ), *graph.GetSkeleton(), graph.GetPose() );
        },
        cGrain );
}

void AnimationGraphSystem::OnStateTransition(
    const AnimationRuntimeGraph& graph, UtfStringView, UtfStringView from, UtfStringView to )
{
    const Entity ent( graph.GetOwner() );
    GetCommandBuffer().SendEventTo( ent, AnimationStateChangedEvent{ { ent }, from, to } );
    if ( const std::uint32_t traced = s_tracedEntity.Get();
         traced != 0 && traced == graph.GetOwner() && IsLoggingEnabled() )
        LogWithLocation( Message( "Animation transition from ", from, " to ", to, " for entity ", traced ) );
}

void AnimationGraphSystem::OnMarker(
    const AnimationRuntimeGraph& graph, UtfStringView layer, const MarkerEvent& marker )
{
    const Entity ent( graph.GetOwner() );
    GetCommandBuffer().SendEventTo( ent,
        AnimationMarkerReached{ { ent }, layer, marker.stateName, marker.trackName, marker.markerName } );
}

void AnimationGraphSystem::OnProgress(
    const AnimationRuntimeGraph& graph, UtfStringView layer, UtfStringView state, float phase )
{
    const Entity ent( graph.GetOwner() );
    GetCommandBuffer().SendEventTo( ent, AnimationStateProgressEvent{ { ent }, layer, state, phase } );
}

static const bool s_filed = FilePlainSystems<AnimationGraphSystem>();

} // namespace Vorl
