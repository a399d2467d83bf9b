#include <cstddef>

#include <vorl/reflection/ContainerTypes.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/AnimationDesc.h>
#include <vorl/world/AttachmentDesc.h>
#include <vorl/world/EntityHierarchyService.h>
#include <vorl/world/EventDispatchSystem.h>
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
    const auto add = [&]<class T>( const char* name, std::size_t offset, const T* ) -> Field&
    {
        Type& description = type.GetType();
        return description.AddField( name, &description.GetRegistry().EditType<T>(), offset, PT_VALUE );
    };
    const Math::Vector3* const vector = nullptr;
    const Math::Quaternion* const quaternion = nullptr;

    add( "position", offsetof( TransformComponent, local.position ), vector )
        .AddAttribute<DisplayOrderAttribute>( 0 )
        .AddAttribute<SemanticAttribute>( 5 );
    add( "orientation", offsetof( TransformComponent, local.orientation ), quaternion )
        .AddAttribute<DisplayOrderAttribute>( 1 );
    add( "scale", offsetof( TransformComponent, local.scale ), vector )
        .AddAttribute<DisplayOrderAttribute>( 2 )
        .AddAttribute<SemanticAttribute>( 5 )
        .AddAttribute<ConstraintWithRangeAttribute>( 0.01, std::nullopt, 0.05, 1.0 );
    add( "world_position", offsetof( TransformComponent, world.position ), vector )
        .AddFlags( FF_RUN_TIME )
        .AddAttribute<HiddenFieldAttribute>();
    add( "world_orientation", offsetof( TransformComponent, world.orientation ), quaternion )
        .AddFlags( FF_RUN_TIME )
        .AddAttribute<HiddenFieldAttribute>();
    add( "world_scale", offsetof( TransformComponent, world.scale ), vector )
        .AddFlags( FF_RUN_TIME )
        .AddAttribute<HiddenFieldAttribute>();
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
    type.Field( "attachment", &AttachmentDesc::attachment ).Attribute<HiddenFieldAttribute>();
}

void AnimationDesc::Anim::Describe( TypeBuilder<Anim>& type )
{
    type.Field( "animName", &Anim::animName );
    type.Field( "animTime", &Anim::animTime );
    type.Field( "animFactor", &Anim::animFactor );
    type.Field( "animLoop", &Anim::animLoop );
}

void AnimationDesc::Describe( TypeBuilder<AnimationDesc>& type )
{
    type.Field( "animations", &AnimationDesc::animations );
}

void SkeletonDesc::BoneTransform::Describe( TypeBuilder<BoneTransform>& type )
{
    type.Field( "bone_handle", &BoneTransform::bone_handle );
    type.Field( "transform", &BoneTransform::transform );
}

void SkeletonDesc::Describe( TypeBuilder<SkeletonDesc>& type )
{
    type.Field( "name", &SkeletonDesc::name );
    type.Field( "bone_transforms", &SkeletonDesc::bone_transforms );
}

static const bool s_filed = FileTypes<TransformComponent, ParentComponent, SkeletonComponent,
    InternalTransformComponent, TransformInstance, WorldEntityHierarchy, AttachmentDesc, AnimationDesc,
    AnimationDesc::Anim, SkeletonDesc, SkeletonDesc::BoneTransform, System, GroupSystem>();

/// Systems that have nothing of their own to describe are known as plain ones.
template<class... Systems>
static bool FilePlainSystems()
{
    ( GetTypeRegistrar().registerType( GetTypeHash<Systems>(), &RegisterType<System> ), ... );
    return true;
}

static const bool s_systemsFiled = FilePlainSystems<EventDispatchSystem, TransformsSynchronizeSystem>();

} // namespace Vorl
