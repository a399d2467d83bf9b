#include <vorl/label/GuiDesc.h>

#include <vorl/gui/GuiResources.h>
#include <vorl/material/Material.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/ResourceNameRecorder.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiDesc>();

bool SerializeGuiMode( SerializationArchive& archive, GuiMode& mode, const char* name )
{
    UtfString text = mode == GUI_MODE_CLAMP ? "clamp" : "normal";
    if ( archive.Serialize( name, text ) && archive.IsLoading() )
        mode = text == "clamp" ? GUI_MODE_CLAMP : GUI_MODE_NORMAL;
    return true;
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
    type.FieldAs<SharedPtr<GuiDef>>( "gui_item", &GuiDesc::item ).Flags( FF_MARKED );
    type.Field( "def_name", &GuiDesc::defName ).Serializer<&SerializeResourceName<GuiFile, UtfString>>();
    type.Field( "type", &GuiDesc::type );
    type.Field( "material", &GuiDesc::material ).Serializer<&SerializeResourceName<Material, UtfString>>();
    type.FieldAs<int>( "mode", &GuiDesc::mode ).Serializer<&SerializeGuiMode>();
    type.Field( "clamp_in_frustum", &GuiDesc::clampInFrustum );
    type.Field( "camera_group", &GuiDesc::cameraGroup );
    type.Field( "visible", &GuiDesc::visible );
    type.Field( "order", &GuiDesc::order );
    type.FieldAs<std::uint8_t>( "alignment", &GuiDesc::alignment ).Serializer<&SerializeLabelAlignment>();
    type.Field( "scale", &GuiDesc::scale );
    type.Field( "use_database_component", &GuiDesc::useDatabaseComponent );
}

} // namespace Vorl
