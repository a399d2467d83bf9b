#include <vorl/decal/DecalComponent.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

void DecalComponent::Describe( TypeBuilder<DecalComponent>& type )
{
    Explain( type, "Lays a mark on the surface below, once." );
    type.Field( "blueprint", &DecalComponent::blueprint )
        .Serializer<&SerializeResourceName<EntityBlueprint, IdString>>()
        .Attribute<DescriptionAttribute>( "the mark; without it the entity itself is moved there" );
    type.Field( "scale", &DecalComponent::scale )
        .Attribute<DescriptionAttribute>(
            "`x` and `z` stretch the mark's mesh, which is best one unit wide, across the surface; "
            "it is sought as deep as `y`" );
    type.Field( "always_up", &DecalComponent::always_up )
        .Attribute<DescriptionAttribute>( "below is the world's down, not the entity's" );
    type.Field( "created", &DecalComponent::created ).Attribute<StateAttribute>();
    type.Field( "attach", &DecalComponent::attach )
        .Attribute<DescriptionAttribute>( "it stays with the entity" );
}

void DecalLinkComponent::Describe( TypeBuilder<DecalLinkComponent>& type )
{
    type.Field( "childreen", &DecalLinkComponent::children ); // as files spell it
}

static const bool s_filed = FileComponents<DecalComponent, UnpackedComponentManager<DecalLinkComponent>>();

} // namespace Vorl
