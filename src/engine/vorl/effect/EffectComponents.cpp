#include <vorl/effect/EffectComponents.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

void EffectInstance::Describe( TypeBuilder<EffectInstance>& type )
{
    type.Field( "entity", &EffectInstance::entity );
    type.Field( "blueprint", &EffectInstance::blueprint );
    type.Field( "attachment", &EffectInstance::attachment );
    type.Field( "group", &EffectInstance::group );
    type.Field( "always_up", &EffectInstance::always_up );
}

void EffectComponent::Describe( TypeBuilder<EffectComponent>& type )
{
    type.Field( "effects", &EffectComponent::effects );
    type.RestIsRunTime();
}

void EffectReferenceComponent::Describe( TypeBuilder<EffectReferenceComponent>& type )
{
    type.Field( "owner", &EffectReferenceComponent::owner );
}

static const bool s_filed =
    FileTypes<EffectInstance>() && FileComponents<UnpackedComponentManager<EffectComponent>,
                                       UnpackedComponentManager<EffectReferenceComponent>>();

} // namespace Vorl
