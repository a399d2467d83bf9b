#include <vorl/decal/DecalComponent.h>

#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

void DecalComponent::Describe( TypeBuilder<DecalComponent>& type )
{
    type.Field( "blueprint", &DecalComponent::blueprint )
        .Serializer<&SerializeResourceName<EntityBlueprint, IdString>>();
    type.Field( "scale", &DecalComponent::scale );
    type.Field( "always_up", &DecalComponent::always_up );
    type.Field( "created", &DecalComponent::created );
    type.Field( "attach", &DecalComponent::attach );
}

void DecalLinkComponent::Describe( TypeBuilder<DecalLinkComponent>& type )
{
    type.Field( "childreen", &DecalLinkComponent::children ); // as files spell it
}

static const bool s_filed = FileComponents<DecalComponent, DecalLinkComponent>();

} // namespace Vorl
