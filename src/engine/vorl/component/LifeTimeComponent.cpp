#include <vorl/component/LifeTimeComponent.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/reflection/Explain.h>
#include <vorl/serialization/TextForms.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

static const ValueNames cKinds{
    .rows = { { "normal", int( LifeTimeType::Normal ) }, { "camera", int( LifeTimeType::Camera ) },
        { "effect", int( LifeTimeType::Effect ) }, { "pre_dissolve", int( LifeTimeType::PreDissolve ) },
        { "post_dissolve", int( LifeTimeType::PostDissolve ) } },
    .otherName = "effect",
    .otherValue = int( LifeTimeType::Normal ) };

void LifeTimeComponent::Unpack( const LifeTimeDesc& description )
{
    time = Timer( description.time );
    type = description.type;
}

void LifeTimeDesc::Describe( TypeBuilder<LifeTimeDesc>& type )
{
    Explain( type, "Removes it when the time is up." );
    type.Field( "time", &LifeTimeDesc::time );
    type.FieldAs<std::uint32_t>( "type", &LifeTimeDesc::type ).Serializer<ByName<cKinds>{}>();
}

void LifeTimeComponent::Describe( TypeBuilder<LifeTimeComponent>& type )
{
    Explain(
        type, "The same with a fade, for `pre_dissolve` before the end and for `post_dissolve` behind it." );
    type.Field( "time", &LifeTimeComponent::time )
        .Attribute<DescriptionAttribute>( "its `timeLimit` counts" );
    type.Field( "dissolveTime", &LifeTimeComponent::dissolveTime )
        .Attribute<DescriptionAttribute>( "how long it fades" );
    type.FieldAs<std::int32_t>( "type", &LifeTimeComponent::type ).Serializer<ByName<cKinds>{}>();
}

static const bool s_filed =
    FileTypes<LifeTimeDesc>() && FileComponents<DescribedComponentManager<LifeTimeComponent, LifeTimeDesc>>();

} // namespace Vorl
