#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/skeleton/Skeleton.h>
#include <vorl/world/AnimationDesc.h>
#include <vorl/world/AttachmentDesc.h>
#include <vorl/world/EntityHierarchyService.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/GroupSystem.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/SkeletonDesc.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/TransformInstance.h>
#include <vorl/world/TransformsSynchronizeSystem.h>

namespace Vorl
{

void TransformComponent::Describe( TypeBuilder<TransformComponent>& type )
{
    Explain( type, "Where it is, relative to its parent. A child without one is nowhere, and neither is what "
                   "hangs under it." );
    using Math::Transform;
    constexpr int cSpatial = 5;
    type.Field( "position", &TransformComponent::local, &Transform::position )
        .Attribute<DisplayOrderAttribute>( 0 )
        .Attribute<SemanticAttribute>( cSpatial );
    type.Field( "orientation", &TransformComponent::local, &Transform::orientation )
        .Attribute<DisplayOrderAttribute>( 1 );
    type.Field( "scale", &TransformComponent::local, &Transform::scale )
        .Attribute<DisplayOrderAttribute>( 2 )
        .Attribute<SemanticAttribute>( cSpatial )
        .Attribute<ConstraintWithRangeAttribute>( 0.01, std::nullopt, 0.05, 1.0 );
    type.Field( "world_position", &TransformComponent::world, &Transform::position )
        .Flags( FF_RUN_TIME )
        .Attribute<HiddenFieldAttribute>();
    type.Field( "world_orientation", &TransformComponent::world, &Transform::orientation )
        .Flags( FF_RUN_TIME )
        .Attribute<HiddenFieldAttribute>();
    type.Field( "world_scale", &TransformComponent::world, &Transform::scale )
        .Flags( FF_RUN_TIME )
        .Attribute<HiddenFieldAttribute>();
}

void ParentComponent::Describe( TypeBuilder<ParentComponent>& type )
{
    type.Field( "parent", &ParentComponent::parent );
    type.Field( "attachment", &ParentComponent::attachment );
}

void SkeletonComponent::Describe( TypeBuilder<SkeletonComponent>& type )
{
    type.Flags( TF_NO_LAYOUT_CHECK ); // a stored one could not be made again
}

void InternalTransformComponent::Describe( TypeBuilder<InternalTransformComponent>& type )
{
    type.Flags( TF_NO_LAYOUT_CHECK );
}

static bool SerializeInstance( SerializationArchive& archive, TransformInstance& instance )
{
    std::uint32_t level = archive.IsLoading() ? 0 : instance.GetLevel();
    std::uint32_t index = archive.IsLoading() ? 0 : instance.GetIndexWithSlot();
    archive.Serialize( "level", level );
    archive.Serialize( "index_with_slot", index );
    instance = TransformInstance( level, index );
    return true;
}

void TransformInstance::Describe( TypeBuilder<TransformInstance>& type )
{
    type.Serializer<&SerializeInstance>();
}

void AttachmentDesc::Describe( TypeBuilder<AttachmentDesc>& type )
{
    Explain( type, "For a child: the bone of its parent that it hangs from." );
    type.Field( "attachment", &AttachmentDesc::attachment ).Attribute<HiddenFieldAttribute>();
}

void AnimationDesc::Anim::Describe( TypeBuilder<Anim>& type )
{
    type.Field( "animName", &Anim::animName );
    type.Field( "animTime", &Anim::animTime )
        .Attribute<DescriptionAttribute>( "the second at which it begins" );
    type.Field( "animFactor", &Anim::animFactor )
        .Attribute<DescriptionAttribute>( "how fast it plays; below 0 backwards" );
    type.Field( "animLoop", &Anim::animLoop );
}

void AnimationDesc::Describe( TypeBuilder<AnimationDesc>& type )
{
    Explain( type, "Animations that play without a graph, all at once." );
    type.Field( "animations", &AnimationDesc::animations );
}

void SkeletonDesc::BoneTransform::Describe( TypeBuilder<BoneTransform>& type )
{
    type.Field( "bone_handle", &BoneTransform::bone_handle );
    type.Field( "transform", &BoneTransform::transform );
}

void SkeletonDesc::Describe( TypeBuilder<SkeletonDesc>& type )
{
    Explain( type, "The bones of a mesh that is skinned." );
    type.Field( "name", &SkeletonDesc::name ).Serializer<&SerializeResourceName<Skeleton, IdString>>();
    type.Field( "bone_transforms", &SkeletonDesc::bone_transforms ).Attribute<StateAttribute>();
}

static const bool s_filed =
    FileTypes<TransformComponent, ParentComponent, SkeletonComponent, TransformInstance, WorldEntityHierarchy,
        AttachmentDesc, AnimationDesc::Anim, SkeletonDesc::BoneTransform, System, GroupSystem>() &&
    FileComponents<InternalTransformComponent, AnimationDesc, SkeletonDesc>();

static const bool s_systemsFiled = FilePlainSystems<TransformsSynchronizeSystem>();

} // namespace Vorl
