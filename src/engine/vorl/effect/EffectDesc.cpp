#include <vorl/effect/EffectDesc.h>

#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/serialization/TextForms.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

/// They are loaded with the blueprint that names them.
static bool SerializeBlueprintNames(
    SerializationArchive& archive, Vector<UtfString>& blueprints, const char* name )
{
    const bool isStored = SerializeStringList( archive, blueprints, name );
    if ( archive.IsLoading() )
        for ( const UtfString& blueprint : blueprints )
            ResourceNameRecorder::Note( GetTypeHash<EntityBlueprint>(), blueprint );
    return isStored;
}

void EffectBase::Describe( TypeBuilder<EffectBase>& type )
{
    type.RestIsRunTime();
}

void Effect::Describe( TypeBuilder<Effect>& type )
{
    Explain( type, "Another entity that comes and goes with this one." );
    type.Base<EffectBase>();
    type.Field( "offset", &Effect::offset )
        .Serializer<&SerializeVector3AsText>()
        .Attribute<DescriptionAttribute>( "x, y and z" );
    type.Field( "scale", &Effect::scale )
        .Serializer<&SerializeVector3AsText>()
        .Attribute<DescriptionAttribute>( "along x, y and z" );
    type.Field( "orientation", &Effect::orientation )
        .Serializer<&SerializeEulerOrientation>()
        .Attribute<DescriptionAttribute>( "degrees about y, z and x" );
    type.Field( "delay", &Effect::delay ).Attribute<DescriptionAttribute>( "seconds" );
    type.Field( "random_delay", &Effect::random_delay )
        .Attribute<DescriptionAttribute>( "up to so many seconds more" );
    type.Field( "blueprint", &Effect::blueprint )
        .Serializer<&SerializeResourceName<EntityBlueprint, IdString>>();
    type.Field( "bone", &Effect::bone )
        .Attribute<DescriptionAttribute>( "of the entity, from which the offset counts" );
    type.Field( "always_up", &Effect::always_up )
        .Attribute<DescriptionAttribute>( "stays upright however the entity turns" );
    type.Field( "spawn", &Effect::spawn ).Attribute<DescriptionAttribute>( "is left where it appeared" );
}

void EffectGroup::Describe( TypeBuilder<EffectGroup>& type )
{
    Explain( type, "Effects that begin together: with the entity, or if the group has a name, when the game "
                   "asks for it." );
    type.Base<EffectBase>();
    type.Field( "group", &EffectGroup::group );
    type.Field( "enabled", &EffectGroup::enabled );
    type.Field( "Effects", &EffectGroup::effects );
}

void EffectRandom::Describe( TypeBuilder<EffectRandom>& type )
{
    Explain( type, "One of several, drawn anew each time." );
    type.Base<EffectBase>();
    type.Field( "Effects", &EffectRandom::effects ).Flags( FF_INLINE );
}

void EffectBaseBlueprints::Describe( TypeBuilder<EffectBaseBlueprints>& type )
{
    Explain( type, "The effects that other blueprints have." );
    type.Base<EffectBase>();
    type.Field( "base_blueprints", &EffectBaseBlueprints::base_blueprints )
        .Serializer<&SerializeBlueprintNames>()
        .Flags( FF_INLINE )
        .Attribute<DescriptionAttribute>( "names of `.blueprint` files, a line for each" );
}

void EffectDesc::Describe( TypeBuilder<EffectDesc>& type )
{
    Explain( type, "What it shows besides itself, each made from a blueprint." );
    type.Field( "Effects", &EffectDesc::effects ).Flags( FF_INLINE );
}

static const bool s_filed =
    FileTypes<EffectBase, Effect, EffectGroup, EffectRandom, EffectBaseBlueprints>() &&
    FileComponents<EffectDesc>();

} // namespace Vorl
