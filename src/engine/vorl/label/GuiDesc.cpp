#include <vorl/label/GuiDesc.h>

#include <vorl/gui/definition/GuiResources.h>
#include <vorl/material/Material.h>
#include <vorl/reflection/Explain.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/serialization/TextForms.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiDesc>();

static const ValueNames cModes{ .rows = { { "normal", GUI_MODE_NORMAL }, { "clamp", GUI_MODE_CLAMP } } };

bool SerializeGuiMode( SerializationArchive& archive, GuiMode& mode, const char* name )
{
    return ByName<cModes>()( archive, mode, name );
}

// Unlike that of an item, one that is missing stays as it is.
bool SerializeLabelAlignment( SerializationArchive& archive, GuiAlignment& alignment, const char* name )
{
    UtfString text = GuiAlignmentName( alignment );
    if ( archive.Serialize( name, text ) && archive.IsLoading() )
        alignment = GuiAlignmentFromName( text );
    return true;
}

void GuiDesc::Describe( TypeBuilder<GuiDesc>& type )
{
    Explain( type, "A label at the entity: the screen of a `.gui` file, or a single material." );
    type.FieldAs<SharedPtr<GuiDef>>( "gui_item", &GuiDesc::item ).Flags( FF_MARKED );
    type.Field( "def_name", &GuiDesc::defName ).Serializer<&SerializeResourceName<GuiFile, UtfString>>();
    type.Field( "type", &GuiDesc::type )
        .Attribute<DescriptionAttribute>( "of the item, where there is only a material" );
    type.Field( "material", &GuiDesc::material ).Serializer<&SerializeResourceName<Material, UtfString>>();
    type.FieldAs<int>( "mode", &GuiDesc::mode )
        .Serializer<&SerializeGuiMode>()
        .Attribute<DescriptionAttribute>(
            "with `clamp` it waits at the edge of the view while the entity is out of sight" );
    type.Field( "clamp_in_frustum", &GuiDesc::clampInFrustum );
    type.Field( "camera_group", &GuiDesc::cameraGroup )
        .Attribute<DescriptionAttribute>( "the cameras that show it" );
    type.Field( "visible", &GuiDesc::visible );
    type.Field( "order", &GuiDesc::order ).Attribute<DescriptionAttribute>( "the higher lies on top" );
    type.FieldAs<std::uint8_t>( "alignment", &GuiDesc::alignment )
        .Serializer<&SerializeLabelAlignment>()
        .Attribute<DescriptionAttribute>( "its own point that lies at the entity: `center`, or a side or "
                                          "corner such as `top` or `bottom_left`" );
    type.Field( "scale", &GuiDesc::scale );
    type.Field( "use_database_component", &GuiDesc::useDatabaseComponent )
        .Attribute<DescriptionAttribute>( "its texts show the values of the entity, as `<$steps>`, and its "
                                          "bindings follow them: a health bar without code" );
}

} // namespace Vorl
