#include <vorl/component/LifeTimeComponent.h>

#include <vorl/blueprint/DescribedComponent.h>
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
    type.Field( "time", &LifeTimeDesc::time );
    type.FieldAs<std::uint32_t>( "type", &LifeTimeDesc::type ).Serializer<ByName<cKinds>{}>();
}

void LifeTimeComponent::Describe( TypeBuilder<LifeTimeComponent>& type )
{
    type.Field( "time", &LifeTimeComponent::time );
    type.Field( "dissolveTime", &LifeTimeComponent::dissolveTime );
    type.FieldAs<std::int32_t>( "type", &LifeTimeComponent::type ).Serializer<ByName<cKinds>{}>();
}

static const bool s_filed =
    FileTypes<LifeTimeDesc>() && FileComponents<DescribedComponentManager<LifeTimeComponent, LifeTimeDesc>>();

} // namespace Vorl
