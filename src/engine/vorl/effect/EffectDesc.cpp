#include <vorl/effect/EffectDesc.h>

#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/reflection/ContainerTypes.h>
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
    type.Base<EffectBase>();
    type.Field( "offset", &Effect::offset ).Serializer<&SerializeVector3AsText>();
    type.Field( "scale", &Effect::scale ).Serializer<&SerializeVector3AsText>();
    type.Field( "orientation", &Effect::orientation ).Serializer<&SerializeEulerOrientation>();
    type.Field( "delay", &Effect::delay );
    type.Field( "random_delay", &Effect::random_delay );
    type.Field( "blueprint", &Effect::blueprint )
        .Serializer<&SerializeResourceName<EntityBlueprint, IdString>>();
    type.Field( "bone", &Effect::bone );
    type.Field( "always_up", &Effect::always_up );
    type.Field( "spawn", &Effect::spawn );
}

void EffectGroup::Describe( TypeBuilder<EffectGroup>& type )
{
    type.Base<EffectBase>();
    type.Field( "group", &EffectGroup::group );
    type.Field( "enabled", &EffectGroup::enabled );
    type.Field( "Effects", &EffectGroup::effects );
}

void EffectRandom::Describe( TypeBuilder<EffectRandom>& type )
{
    type.Base<EffectBase>();
    type.Field( "Effects", &EffectRandom::effects ).Flags( FF_INLINE );
}

void EffectBaseBlueprints::Describe( TypeBuilder<EffectBaseBlueprints>& type )
{
    type.Base<EffectBase>();
    type.Field( "base_blueprints", &EffectBaseBlueprints::base_blueprints )
        .Serializer<&SerializeBlueprintNames>()
        .Flags( FF_INLINE );
}

void EffectDesc::Describe( TypeBuilder<EffectDesc>& type )
{
    type.Field( "Effects", &EffectDesc::effects ).Flags( FF_INLINE );
}

static const bool s_filed =
    FileTypes<EffectBase, Effect, EffectGroup, EffectRandom, EffectBaseBlueprints>() &&
    FileComponents<EffectDesc>();

} // namespace Vorl
