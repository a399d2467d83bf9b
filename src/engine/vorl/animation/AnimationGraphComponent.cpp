#include <vorl/animation/AnimationGraphComponent.h>

#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/reflection/Explain.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

void AnimationGraphComponent::Unpack( const AnimationGraphDesc& description )
{
    desc = description;
    running = nullptr;
}

void AnimationGraphComponent::Pack( AnimationGraphDesc& description ) const
{
    description = desc;
    if ( running )
        description.instance_desc = running->Capture();
}

static bool SerializeAsDesc( SerializationArchive& archive, AnimationGraphComponent& component )
{
    AnimationGraphDesc description;
    component.Pack( description );
    archive.SerializeFields( *GetTypeRegistry().GetType<AnimationGraphDesc>(), &description );
    if ( archive.IsLoading() )
        component.Unpack( description );
    return true;
}

void AnimationGraphDesc::Describe( TypeBuilder<AnimationGraphDesc>& type )
{
    Explain( type, "Lets a graph choose the animations of its skeleton. The graph's parameters are values of "
                   "its DatabaseComponent." );
    type.Field( "animation_graph_name", &AnimationGraphDesc::animation_graph_name )
        .Serializer<&SerializeResourceName<AnimationGraph, IdString>>();
    type.Field( "instance_desc", &AnimationGraphDesc::instance_desc ).Attribute<StateAttribute>();
    type.Field( "group_name", &AnimationGraphDesc::group_name );
}

void AnimationGraphComponent::Describe( TypeBuilder<AnimationGraphComponent>& type )
{
    type.RestIsRunTime().Serializer<&SerializeAsDesc>();
}

void InternalAnimationGraphComponent::Describe( TypeBuilder<InternalAnimationGraphComponent>& type )
{
    type.Flags( TF_NO_LAYOUT_CHECK );
}

static const bool s_filed =
    FileTypes<AnimationGraphDesc>() &&
    FileComponents<DescribedComponentManager<AnimationGraphComponent, AnimationGraphDesc>,
        InternalAnimationGraphComponent>();

} // namespace Vorl
