#include <vorl/gui/definition/GuiImageDef.h>

#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiImageDef, GuiItemNoTextureDef>();

GuiKeys<GuiImageDef> GuiImageDef::GetKeys()
{
    static constexpr GuiKey<GuiImageDef> cRows[] = {
        Key<&GuiImageDef::material>( "material", cDefaultMaterial )
            .Means( "name of a material, or path of a picture without its ending, as in `gui/logo`" ),
        Key<&GuiImageDef::error_material>( "error_material", cDefaultMaterial )
            .Means( "shown where the first has no picture" ) };
    return cRows;
}

void GuiImageDef::CollectMaterials( Vector<UtfString>& materials ) const
{
    materials.push_back( material.GetString() );
    materials.push_back( error_material.GetString() );
}

namespace
{

struct MaterialModeForm
{
    using Mode = GuiItemNoTextureDef::MaterialMode;
    static constexpr const char* cNames[] = { "normal", "stencil" };

    static void Read( UtfStringView text, Mode& mode )
    {
        if ( !ValueFromName( cNames, text, mode ) && IsLoggingEnabled() )
            LogWithLocation( Message( "Error: Incorrect material mode '", text, "'" ) );
    }

    static UtfString Write( Mode mode ) { return NameOfValue( cNames, mode, cNames[0] ); }

    static bool Serialize( SerializationArchive& archive, Mode& mode, const char* name )
    {
        UtfString text = Write( mode );
        return archive.Serialize( name, text ) &&
               ( !archive.IsLoading() || ValueFromName( cNames, text, mode ) );
    }
};

} // namespace

GuiKeys<GuiItemNoTextureDef> GuiItemNoTextureDef::GetKeys()
{
    static constexpr GuiKey<GuiItemNoTextureDef> cRows[] = {
        Key<&GuiItemNoTextureDef::material_mode, MaterialModeForm>( "material_mode", "normal" ).IfChanged() };
    return cRows;
}

const char* GuiItemNoTextureDef::GetMaterial() const
{
    return material_mode == MaterialMode::Normal ? "gui/no_texture" : "gui/stencil_no_texture";
}

void GuiItemNoTextureDef::CollectMaterials( Vector<UtfString>& materials ) const
{
    materials.push_back( GetMaterial() );
}

} // namespace Vorl
