#include <vorl/component/ActivityComponents.h>
#include <vorl/component/SpawnComponents.h>
#include <vorl/component/TypeComponent.h>
#include <vorl/component/VibrateComponent.h>
#include <vorl/identity/TypeIds.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/serialization/TextForms.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

void IsActiveComponent::Describe( TypeBuilder<IsActiveComponent>& type )
{
    type.Field( "counter", &IsActiveComponent::counter );
}

void TypeComponent::Describe( TypeBuilder<TypeComponent>& type )
{
    type.Field( "type", &TypeComponent::type )
        .Serializer<&SerializeTypeMask>()
        .Attribute<DescriptionAttribute>( "types of `scripts/types.kvp`, as in `unit|building`" );
}

void Blueprint::Describe( TypeBuilder<Blueprint>& type )
{
    type.Field( "blueprint", &Blueprint::blueprint );
}

void BlueprintDesc::Describe( TypeBuilder<BlueprintDesc>& type )
{
    type.Field( "blueprint", &BlueprintDesc::blueprint );
}

void RandomBlueprintDesc::Describe( TypeBuilder<RandomBlueprintDesc>& type )
{
    type.Field( "Blueprints", &RandomBlueprintDesc::blueprints ).Flags( FF_INLINE );
}

void SpawnPointComponent::Describe( TypeBuilder<SpawnPointComponent>& type )
{
    type.Field( "blueprint", &SpawnPointComponent::blueprint );
    type.Field( "disabled", &SpawnPointComponent::disabled );
}

static const ValueNames cPlayers{
    .rows = { { "blue", VP_BLUE }, { "green", VP_GREEN } }, .otherName = "both", .otherValue = VP_BOTH };

static bool SerializePlayer( SerializationArchive& archive, std::uint8_t& player, const char* name )
{
    return SerializeText(
        archive, name, [&] { return player & VP_BLUE    ? "blue"
                                    : player & VP_GREEN ? "green"
                                                        : "both"; },
        [&]( UtfStringView text ) { player = std::uint8_t( *FindValue( cPlayers, text, name ) ); } );
}

void VibrateComponent::Describe( TypeBuilder<VibrateComponent>& type )
{
    type.Field( "left", &VibrateComponent::left );
    type.Field( "right", &VibrateComponent::right );
    type.Field( "duration", &VibrateComponent::duration );
    type.Field( "player", &VibrateComponent::player ).Serializer<&SerializePlayer>();
}

// Nothing turns the two descriptions into anything else: an entity keeps them as they are.
static const bool s_filed =
    FileTypes<Blueprint>() &&
    FileComponents<ActivableComponent, IsActiveComponent, IsVisibleComponent, TypeComponent, BlueprintDesc,
        RandomBlueprintDesc, RandomBlueprintComponent, SpawnPointComponent, VibrateComponent>();

} // namespace Vorl
