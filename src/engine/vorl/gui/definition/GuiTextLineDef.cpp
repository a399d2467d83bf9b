#include <vorl/gui/definition/GuiTextLineDef.h>

#include <vorl/base/StringFormat.h>
#include <vorl/gui/definition/GuiDatabase.h>
#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiTextLineDef, GuiTextBoxDef>();

GuiKeys<GuiTextLineDef> GuiTextLineDef::GetKeys()
{
    using Def = GuiTextLineDef;
    static constexpr GuiKey<Def> cRows[] = { Key<&Def::translate, GuiForm::TrueIfInteger>( "translate", "1" ),
        Key<&Def::content>( "content", "" ), Key<&Def::capitals, GuiForm::TrueIfInteger>( "capitals", "0" ),
        Key<&Def::style_name>( "style_name", "" )
            .Means( "name of a `.textstyle` file. Without it, a block `style` may have the keys of one" ) };
    return cRows;
}

void GuiTextLineDef::Describe( TypeBuilder<GuiTextLineDef>& type )
{
    type.Base<GuiDef>();
    GetKeys().Describe( type, { "content", "translate", "capitals", "style_name" } );
    type.Field( "style", &GuiTextLineDef::style );
}

void GuiTextLineDef::CopyFrom( const GuiDef& source )
{
    if ( &source == this )
        return;
    GuiDefKind::CopyFrom( source );
    style = style_name.empty() ? dynamic_cast<const GuiTextLineDef&>( source ).style
                               : GuiDatabase::Instance()->GetTextStyle( style_name );
}

bool GuiTextLineDef::Load( const PTree& node )
{
    const bool isSound = GuiDefKind::Load( node );
    if ( style_name.empty() )
    {
        const PTree none;
        const PTree* block = FindGuiBlock( node, "style" );
        style = GuiDatabase::Instance()->CreateTextStyle( "" );
        style->Load( block ? *block : none );
    }
    else
        style = GuiDatabase::Instance()->GetTextStyle( style_name );
    return isSound;
}

void GuiTextLineDef::SaveProperties( PTree& node ) const
{
    GuiDefKind::SaveProperties( node );
    if ( style_name.empty() && style )
        style->Save( node.AddChild( "style" ) );
}

namespace
{

struct SixDecimals : GuiForm::Plain
{
    static UtfString Write( float value ) { return StringFormat( "%f", value ); }
};

} // namespace

GuiKeys<GuiTextBoxDef> GuiTextBoxDef::GetKeys()
{
    using Def = GuiTextBoxDef;
    static constexpr GuiKey<Def> cRows[] = {
        ComponentKey<&Def::max_size, &Math::Vector2::x, SixDecimals>( "max_size_x", "0" ).Field( "max_size" ),
        ComponentKey<&Def::max_size, &Math::Vector2::y, SixDecimals>( "max_size_y", "0" ) };
    return cRows;
}

} // namespace Vorl
