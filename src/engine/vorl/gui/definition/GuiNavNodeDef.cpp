#include <vorl/gui/definition/GuiNavNodeDef.h>

#include <vorl/gui/definition/GuiKeyForms.h>
#include <vorl/gui/definition/GuiNavEvent.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiNavNodeDef, GuiExitNodeDef, GuiSubGraphNodeDef>();

static constexpr const char* cTypeNames[GUI_NAV_NODE_COUNT] = { "button", "scroll_list", "slider", "tab",
    "tab_header", "text_edit", "textbox_edit", "knob", "subgraph", "exit" };

bool TryParseGuiNavNodeType( UtfStringView name, GuiNavNodeType& type )
{
    return ValueFromName( cTypeNames, name, type );
}

const char* GuiNavNodeTypeToString( GuiNavNodeType type )
{
    const char* name = NameOfValue( cTypeNames, type, nullptr );
    if ( !name )
        VORL_ABORT( "nodeType < GUI_NAV_NODE_COUNT" );
    return name;
}

bool GuiNavNodeDef::HasKey( UtfStringView key ) const
{
    constexpr UtfStringView cOwn[] = { "scripts", "default_effects", "right", "down", "left", "up" };
    return std::ranges::find( cOwn, key ) != std::end( cOwn );
}

/// Those that nodes start scripts for; an item shows and hides with scripts of its own.
static bool HasScript( StringHash event )
{
    for ( auto each = GuiNavEvent(); each < GuiNavEvent::OnShow; each = GuiNavEvent( int( each ) + 1 ) )
        if ( StringHash( UtfStringView( GetGuiNavEventName( each ) ) ) == event )
            return true;
    return false;
}

void GuiNavNodeDef::Load( const PTree& entry )
{
    if ( const PTree* block = FindGuiBlock( entry, "scripts" ) )
    {
        scripts.Load( *block );
        ReportUnknownGuiKeys( *block, GuiNavNodeTypeToString( type ),
            []( UtfStringView event, const PTree& ) { return HasScript( event ); } );
    }
    const UtfString* effects = FindGuiKey( entry, "default_effects" );
    if ( !effects )
        default_effects = HasEffectsByDefault();
    else if ( HasEffectsByDefault() )
        GuiForm::TrueIfOne::Read( *effects, default_effects );
    else
        GuiForm::StrictBool::Read( *effects, default_effects );
}

void GuiNavNodeDef::Save( PTree& entry ) const
{
    entry.SetValue( GuiNavNodeTypeToString( type ) );
    WriteGuiKey(
        entry, "default_effects", default_effects ? "1" : "0", HasEffectsByDefault() ? "1" : nullptr );
    scripts.Save( entry );
}

static bool SerializeKind( SerializationArchive& archive, GuiNavNodeType& type, const char* name )
{
    UtfString text = NameOfValue( cTypeNames, type, "" );
    archive.Serialize( name, text );
    if ( archive.IsLoading() && !text.empty() && !TryParseGuiNavNodeType( text, type ) )
        archive.Fail( UtfString( "ERROR: Unsupported gui nav node type: " ) + text );
    return true;
}

void GuiNavNodeDef::Describe( TypeBuilder<GuiNavNodeDef>& type )
{
    type.FieldAs<int>( "type", &GuiNavNodeDef::type ).Serializer<&SerializeKind>();
    type.Field( "path", &GuiNavNodeDef::path );
    type.Field( "default_sound", &GuiNavNodeDef::default_effects );
    type.Field( "scripts", &GuiNavNodeDef::scripts );
}

} // namespace Vorl
