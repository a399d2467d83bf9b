#include <vorl/animation/SkeletonSystem.h>

#include <algorithm>
#include <compare>

#include <vorl/animation/AnimationGraphComponent.h>
#include <vorl/animation/AnimationGraphSystem.h>
#include <vorl/animation/AnimationMotionNode.h>
#include <vorl/base/Map.h>
#include <vorl/blueprint/IsNews.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/resource/LatestResources.h>
#include <vorl/world/AnimationDesc.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/SkeletonDesc.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/TransformsSynchronizeSystem.h>
#include <vorl/world/World.h>
#include <vorl/world/WorldListener.h>

namespace Vorl
{

namespace
{

SkeletonComponent MakeBones( const SharedPtr<Skeleton>& skeleton, const SkeletonDesc& description )
{
    SkeletonComponent bones( skeleton );
    BoneTransforms& pose = bones.GetPose( SkeletonComponent::POSE_MODEL );
    for ( const auto& [bone, transform] : description.bone_transforms )
        if ( std::size_t( bone ) < pose.size() )
            pose[bone] = transform;
        else if ( const Message text( "The skeleton ", skeleton->GetName(), " has no bone ", bone );
                  IsNews( text.View() ) )
            Assert( text );
    ComputeModelTransforms( pose, *skeleton, pose );
    return bones;
}

float GetFirstPosition( const AnimationDesc::Anim& animation )
{
    return animation.animTime > 0 ? animation.animTime : Playback::cNotStarted;
}

SharedPtr<const AnimationGraph> MakeGraph( const AnimationDesc& description )
{
    const auto graph = MakeShared<AnimationGraph>();
    for ( const AnimationDesc::Anim& animation : description.animations )
    {
        auto motion = MakeUnique<AnimationMotionNode>();
        motion->metadata->name = animation.animName;
        motion->animName = animation.animName.View();
        motion->loop = animation.animLoop;
        motion->speed = animation.animFactor;
        motion->firstPosition = GetFirstPosition( animation );
        auto layer = MakeUnique<AnimationGraphLayer>();
        layer->name = animation.animName;
        layer->blendType = graph->layers.empty() ? ALBT_OVERRIDE : ALBT_ADD;
        layer->SetStartNode( motion.get() );
        layer->AddChild( std::move( motion ) );
        graph->layers.push_back( std::move( layer ) );
    }
    graph->Link();
    return graph;
}

bool HasMarker( const Skeleton& skeleton, const UtfString& name )
{
    for ( const SharedPtr<SkeletalAnim>& animation : skeleton.GetAnimations() )
        for ( const AnimEventTrack& track : animation->GetEventTracks() )
            if ( std::ranges::count( track.m_events, name, &AnimEvent::m_name ) > 0 )
                return true;
    return false;
}

const AnimationMotionNode* FindMotion( const AnimationGraphLayer* layer )
{
    return layer ? dynamic_cast<const AnimationMotionNode*>( layer->GetStartNode() ) : nullptr;
}

/// Whether a graph was made from a description as it is now.
bool IsMadeFrom( const AnimationGraph& graph, const AnimationDesc& description )
{
    return std::ranges::equal( graph.layers, description.animations,
        []( const auto& layer, const AnimationDesc::Anim& animation )
        {
            const AnimationMotionNode* const motion = FindMotion( layer.get() );
            return motion && layer->name == animation.animName && motion->loop == animation.animLoop &&
                   motion->firstPosition == GetFirstPosition( animation ) &&
                   std::is_eq(
                       std::strong_order( motion->speed, animation.animFactor ) ); // even of no number
        } );
}

/// Where a graph goes on that takes the place of another. Animations that are to begin elsewhere begin anew.
AnimationGraphInstanceDesc GetStart( const AnimationRuntimeGraph& old, const AnimationGraph& graph )
{
    AnimationGraphInstanceDesc start = old.Capture();
    for ( std::size_t i = 0; i < start.layer_desc_vec.size(); ++i )
    {
        const AnimationGraphLayer& layer = *old.GetDefinition()->layers[i];
        const AnimationMotionNode* const before = FindMotion( &layer );
        const AnimationMotionNode* const now = FindMotion( graph.FindLayer( layer.name ) );
        if ( before && now && before->firstPosition != now->firstPosition )
            start.layer_desc_vec[i].state_path.clear();
    }
    return start;
}

/// Gives entities the skeletons and running graphs that they describe, anew when a file has changed. It runs alone.
class SkeletonSetupSystem final
    : public SelfAware<SkeletonSetupSystem, System>
    , private WorldListener
{
    void Init( World& world ) override { world.AddListener( *this ); }

    void Deinit() override { GetWorld().RemoveListener( *this ); }

    /// Neither is stored, and the systems before this one look for them in the first frame too.
    void Load( SerializationArchive& ) override { Update( 0 ); }

    void Update( float ) override
    {
        World& world = GetWorld();
        world.Visit<const SkeletonDesc>(
            [&]( Entity ent, const SkeletonDesc& description ) { CheckSkeleton( ent, description ); } );
        world.Visit<const AnimationDesc>(
            [&]( Entity ent, const AnimationDesc& )
            {
                if ( !world.GetComponent<const AnimationGraphComponent>( ent ) )
                    m_changes.AddComponent( ent, AnimationGraphComponent() );
            } );
        m_changes.Flush( world );
        world.Visit<AnimationGraphComponent, const SkeletonComponent>(
            [&]( Entity ent, AnimationGraphComponent& component, const SkeletonComponent& bones )
            { CheckGraph( ent, component, bones.GetSkeletonHolder() ); } );
        m_changes.Flush( world );
        world.Visit<const InternalAnimationGraphComponent>(
            [&]( Entity ent, const InternalAnimationGraphComponent& internal )
            {
                const auto* const component = world.GetComponent<const AnimationGraphComponent>( ent );
                if ( !component || !internal.running || component->running != internal.running )
                    m_changes.RemoveComponent( ent, world.GetComponentId<InternalAnimationGraphComponent>() );
            } );
        m_changes.Flush( world );
    }

    void OnEntitySpawned( World& world, Entity ent ) override
    {
        const auto* const animations = world.GetComponent<const AnimationDesc>( ent );
        if ( !( animations && !animations->animations.empty() ) &&
             !world.GetComponent<const AnimationGraphComponent>( ent ) )
            return;
        const auto* const skeleton = world.GetComponent<const SkeletonDesc>( ent );
        if ( !( skeleton && !skeleton->name.IsEmpty() ) &&
             !world.GetComponent<const SkeletonComponent>( ent ) )
            TellOfBlueprint( "it has animations, but no skeleton: a SkeletonDesc names one" );
    }

    void OnEntityRemoved( World&, Entity ) override {}

    template<class Component>
    void Replace( Entity ent, Component component )
    {
        m_changes.RemoveComponent( ent, GetWorld().GetComponentId<Component>() );
        m_changes.AddComponent( ent, std::move( component ) );
    }

    void CheckSkeleton( Entity ent, const SkeletonDesc& description )
    {
        if ( description.name.IsEmpty() )
            return;
        const SharedPtr<Skeleton>& skeleton = m_skeletons.Get( description.name );
        const auto* const bones = GetWorld().GetComponent<const SkeletonComponent>( ent );
        if ( !skeleton || ( bones && bones->GetSkeletonHolder() == skeleton ) )
            return;
        Replace( ent, MakeBones( skeleton, description ) );
        TellOfMissingBones( ent, *skeleton );
    }

    void TellOfMissingBones( Entity ent, const Skeleton& skeleton )
    {
        Vector<Entity> children;
        GetWorld().GetChildEntities( ent, children );
        for ( const Entity child : children )
            if ( const auto* const link = GetWorld().GetComponent<const ParentComponent>( child );
                 link && !link->attachment.empty() &&
                 skeleton.GetBoneTable().FindBoneIndex( StringHash( link->attachment ).GetHash() ) < 0 )
                skeleton.TellOfMissingBone( link->attachment );
    }

    /// A graph may serve several skeletons, of which some lack an animation or a marker.
    void TellOfMissingNames( const AnimationGraph& graph, const Skeleton& skeleton )
    {
        for ( const IdString name : graph.animationNames )
        {
            if ( skeleton.FindAnimationByName( name ) ||
                 !m_missing.emplace( skeleton.GetNameId().GetStringHash(), name.GetStringHash() ).second )
                continue;
            Message text( "The skeleton ", skeleton.GetName(), " has no animation ", name.GetString() );
            if ( graph.GetName().empty() )
                Assert( text );
            else
                LogWithLocation( text.Append( ", which the graph ", graph.GetName(), " plays" ) );
        }
        for ( const UtfString& name : graph.markerNames )
            if ( const Message text( "The skeleton ", skeleton.GetName(), " has no marker ", name,
                     ", which the graph ", graph.GetName(), " waits for" );
                 !HasMarker( skeleton, name ) && IsNews( text.View() ) )
                LogWithLocation( text );
    }

    /// An entity that has lost its description plays no more.
    const AnimationDesc* FindAnimations( Entity ent, bool hasGraph )
    {
        static const AnimationDesc s_none;
        const auto* const animations = GetWorld().GetComponent<const AnimationDesc>( ent );
        return animations || !hasGraph ? animations : &s_none;
    }

    void CheckGraph(
        Entity ent, AnimationGraphComponent& component, const SharedPtr<const Skeleton>& skeleton )
    {
        const IdString name = component.desc.animation_graph_name;
        const AnimationRuntimeGraph* const old = component.running.get();
        const AnimationGraph* const named = name.IsEmpty() ? nullptr : m_graphs.Get( name ).get();
        const AnimationDesc* const animations = name.IsEmpty() ? FindAnimations( ent, old ) : nullptr;
        if ( !skeleton || ( !named && !animations ) )
            return;
        if ( old && old->GetSkeleton() == skeleton &&
             ( named ? old->GetDefinition().get() == named
                     : IsMadeFrom( *old->GetDefinition(), *animations ) ) )
            return;
        const SharedPtr<const AnimationGraph> graph = named ? m_graphs.Get( name ) : MakeGraph( *animations );
        TellOfMissingNames( *graph, *skeleton );
        const auto running = MakeShared<AnimationRuntimeGraph>(
            graph, skeleton, ent.GetHash(), old ? GetStart( *old, *graph ) : component.desc.instance_desc );
        component.running = running;
        Replace( ent, InternalAnimationGraphComponent{ running } );
    }

    LatestResources<Skeleton> m_skeletons;
    LatestResources<AnimationGraph> m_graphs;
    FlatSet<std::pair<StringHash, StringHash>> m_missing; ///< skeletons with animations that they lack
    EntityCommandBuffer m_changes;
};

/// Fills POSE_WORLD and POSE_GRAPHICS.
class WorldPoseSystem final : public SelfAware<WorldPoseSystem, System>
{
    void Init( World& world ) override
    {
        SetAccess( world.GetSignature<SkeletonComponent>(), world.GetSignature<TransformComponent>() );
    }

    void Update( float ) override
    {
        constexpr int cGrain = 64;
        GetWorld().VisitParallel<SkeletonComponent, const TransformComponent>(
            []( Entity, SkeletonComponent& bones, const TransformComponent& place )
            {
                BoneTransforms& pose = bones.GetPose( SkeletonComponent::POSE_WORLD );
                pose = bones.GetPose( SkeletonComponent::POSE_MODEL );
                for ( Math::Transform& bone : pose )
                    bone = Math::Transform::Combine( place.world, bone );
                bones.GetPose( SkeletonComponent::POSE_GRAPHICS ) = pose;
            },
            cGrain );
    }
};

} // namespace

SkeletonSystem::SkeletonSystem()
{
    AddSubSystem( MakeUnique<SkeletonSetupSystem>() );
    AddSubSystem( MakeUnique<AnimationGraphSystem>() );
    AddSubSystem( MakeUnique<TransformsSynchronizeSystem>() );
    AddSubSystem( MakeUnique<WorldPoseSystem>() );
}

static const bool s_filed = FilePlainSystems<SkeletonSetupSystem, WorldPoseSystem, SkeletonSystem>();

} // namespace Vorl
