#include <vorl/animation/SkeletonSystem.h>

#include <vorl/animation/AnimationGraphComponent.h>
#include <vorl/animation/AnimationGraphSystem.h>
#include <vorl/animation/AnimationMotionNode.h>
#include <vorl/base/Map.h>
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
        else
            Assert( Message( "The skeleton ", skeleton->GetName(), " has no bone ", bone ) );
    ComputeModelTransforms( pose, *skeleton, pose );
    return bones;
}

/// The animations that skeletons have been asked for in vain.
using MissingAnimations = FlatSet<std::pair<StringHash, StringHash>>;

SharedPtr<const AnimationGraph> MakeGraph(
    const AnimationDesc& description, const Skeleton& skeleton, MissingAnimations& missing )
{
    const auto graph = MakeShared<AnimationGraph>();
    for ( const AnimationDesc::Anim& animation : description.animations )
    {
        const IdString name( animation.animName.View() );
        if ( !skeleton.FindAnimationByName( name ) &&
             missing.emplace( skeleton.GetNameId().GetStringHash(), name.GetStringHash() ).second )
            Assert(
                Message( "The skeleton ", skeleton.GetName(), " has no animation ", animation.animName ) );
        auto motion = MakeUnique<AnimationMotionNode>();
        motion->metadata->name = animation.animName;
        motion->animName = animation.animName.View();
        motion->loop = animation.animLoop;
        motion->speed = animation.animFactor;
        if ( animation.animTime > 0 )
            motion->firstPosition = animation.animTime;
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

/// Gives entities the skeletons and running graphs that they describe, anew when a file has changed. It runs alone.
class SkeletonSetupSystem final : public SelfAware<SkeletonSetupSystem, System>
{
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
                 link && !link->attachment.empty() )
                if ( const StringHash bone( link->attachment );
                     skeleton.GetBoneTable().FindBoneIndex( bone.GetHash() ) < 0 &&
                     m_missingBones.emplace( skeleton.GetNameId().GetStringHash(), bone ).second )
                    LogWithLocation( Message( "The skeleton ", skeleton.GetName(), " has no bone ",
                        link->attachment, ", from which a child hangs" ) );
    }

    void CheckGraph(
        Entity ent, AnimationGraphComponent& component, const SharedPtr<const Skeleton>& skeleton )
    {
        const IdString name = component.desc.animation_graph_name;
        const AnimationRuntimeGraph* const old = component.running.get();
        const AnimationGraph* const named = name.IsEmpty() ? nullptr : m_graphs.Get( name ).get();
        if ( !skeleton ||
             ( old && old->GetSkeleton() == skeleton && ( !named || old->GetDefinition().get() == named ) ) )
            return;
        SharedPtr<const AnimationGraph> graph;
        if ( !name.IsEmpty() )
            graph = m_graphs.Get( name );
        else if ( const auto* animations = GetWorld().GetComponent<const AnimationDesc>( ent ) )
            graph = MakeGraph( *animations, *skeleton, m_missing );
        if ( !graph )
            return;
        const auto running = MakeShared<AnimationRuntimeGraph>(
            graph, skeleton, ent.GetHash(), old ? old->Capture() : component.desc.instance_desc );
        component.running = running;
        Replace( ent, InternalAnimationGraphComponent{ running } );
    }

    LatestResources<Skeleton> m_skeletons;
    LatestResources<AnimationGraph> m_graphs;
    MissingAnimations m_missing;
    FlatSet<std::pair<StringHash, StringHash>> m_missingBones; ///< from which somebody hangs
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
