#include <vorl/label/GuiComponent.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/gui/definition/GuiDef.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

static const bool s_filed = FileComponents<DescribedComponentManager<GuiComponent, GuiDesc>>();

/// What the component and its description have under the same names.
static void CopyCommon( const auto& from, auto& to )
{
    const auto members = []( auto& label )
    {
        return std::tie( label.defName, label.cameraGroup, label.type, label.material, label.mode,
            label.scale, label.order, label.clampInFrustum, label.visible, label.alignment,
            label.useDatabaseComponent );
    };
    members( to ) = members( from );
}

void GuiComponent::Unpack( const GuiDesc& description )
{
    def = description.item;
    CopyCommon( description, *this );
}

void GuiComponent::Pack( GuiDesc& description ) const
{
    description.item = def;
    CopyCommon( *this, description );
}

void GuiComponent::Describe( TypeBuilder<GuiComponent>& type )
{
    using Self = GuiComponent;
    type.FieldAs<SharedPtr<GuiDef>>( "def", &Self::def ).Flags( FF_MARKED );
    type.Field( "camera_group", &Self::cameraGroup );
    type.Field( "visible", &Self::visible );
    type.Field( "use_database_component", &Self::useDatabaseComponent );
    type.Field( "def_name", &Self::defName );
    type.Field( "type", &Self::type );
    type.Field( "material", &Self::material );
    type.FieldAs<int>( "mode", &Self::mode ).Serializer<&SerializeGuiMode>();
    type.Field( "clamp_in_frustum", &Self::clampInFrustum );
    type.Field( "order", &Self::order );
    type.FieldAs<std::uint8_t>( "alignment", &Self::alignment ).Serializer<&SerializeLabelAlignment>();
    type.Field( "scale", &Self::scale );
}

} // namespace Vorl
