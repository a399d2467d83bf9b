#include <vorl/gui/definition/GuiTooltip.h>

#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiTooltip>();

namespace
{

constexpr const char* cModeNames[] = { "MOUSE_CURSOR", "MOUSE_CURSOR_DYNAMIC", "TARGET_PATH" };

struct Placement
{
    static void Read( UtfStringView text, GuiPlacementMode& mode ) { mode = PlacementModeFromName( text ); }

    static UtfString Write( GuiPlacementMode mode ) { return NameOfValue( cModeNames, mode, cModeNames[0] ); }
};

constexpr GuiKey<GuiTooltip> cRows[] = {
    Key<&GuiTooltip::gui_id>( "gui_id", "" ).IfChanged().Means( "name of the `.gui` file that it shows" ),
    Key<&GuiTooltip::template_path>( "template", "" )
        .IfChanged()
        .Means( "path of the one item in it that is shown, though it may be hidden there; without it all" ),
    Key<&GuiTooltip::data_source>( "data_source", "" )
        .IfChanged()
        .Means( "name of the model whose values it shows" ),
    Key<&GuiTooltip::placement_mode, Placement>( "placement_mode", cModeNames[0] )
        .IfChanged()
        .Means( "`MOUSE_CURSOR`, `MOUSE_CURSOR_DYNAMIC`, which follows the pointer, or `TARGET_PATH`, beside "
                "an item" ),
    Key<&GuiTooltip::placement_alignment, GuiForm::Alignment>( "placement_alignment", "top_left" )
        .IfChanged()
        .Means( "Its own point that lies there" ),
    Key<&GuiTooltip::fit_to_screen, GuiForm::TrueUnlessZero>( "fit_to_screen", "1" ).IfChanged(),
    Key<&GuiTooltip::attachment_path>( "attachment_path", "" )
        .IfChanged()
        .Means( "path of that item, if it is not the one with the tooltip" ) };
constexpr GuiKeys cKeys( cRows );

} // namespace

GuiPlacementMode PlacementModeFromName( UtfStringView name )
{
    GuiPlacementMode mode = GuiPlacementMode::MouseCursor;
    if ( !ValueFromName( cModeNames, name, mode ) && !name.empty() && IsLoggingEnabled() )
        LogWithLocation( Message( "ERROR: Unsupported placement mode: ", name ) );
    return mode;
}

void GuiTooltip::Load( const PTree& block )
{
    const GuiReadingScope scope( "tooltip" );
    cKeys.LoadAll( *this, block, "tooltip" );
}

void GuiTooltip::Save( PTree& node ) const
{
    PTree block;
    cKeys.Save( *this, block );
    if ( block.HasChildren() )
        node.AddChild( "tooltip", std::move( block ) );
}

void GuiTooltip::Describe( TypeBuilder<GuiTooltip>& type )
{
    cKeys.Describe( type );
    type.RestIsRunTime();
}

} // namespace Vorl
