#include <vorl/gui/definition/GuiRootGroupDef.h>

#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiRootGroupDef>();

GuiKeys<GuiRootGroupDef> GuiRootGroupDef::GetKeys()
{
    static constexpr GuiKey<GuiRootGroupDef> cRows[] = {
        Key<&GuiRootGroupDef::full_screen, GuiForm::ReadAs<int>>( "full_screen", "0" )
            .Means( "1 scales the screen with the window; with 0 its sizes are pixels" ),
        Key<&GuiRootGroupDef::priority>( "priority", "0" ).Means( "The higher screen lies on top" ) };
    return cRows;
}

void GuiRootGroupDef::Describe( TypeBuilder<GuiRootGroupDef>& type )
{
    type.Base<GuiGroupDef>();
    GetKeys().Describe( type, { "priority", "full_screen" } );
    type.Field( "bg_blur", &GuiRootGroupDef::bg_blur );
    type.Field( "shortcuts", &GuiRootGroupDef::shortcuts );
    type.Field( "navigation", &GuiRootGroupDef::navigation );
}

GuiRootGroupDef::GuiRootGroupDef( const GuiRootGroupDef& other )
    : GuiDefKind( other )
{
    GetKeys().Copy( *this, other );
    CopyScreenValues( other );
}

void GuiRootGroupDef::CopyFrom( const GuiDef& source )
{
    GuiDefKind::CopyFrom( source );
    CopyScreenValues( dynamic_cast<const GuiRootGroupDef&>( source ) );
}

void GuiRootGroupDef::CopyScreenValues( const GuiRootGroupDef& source )
{
    bg_blur = source.bg_blur;
    shortcuts = source.shortcuts;
    navigation = source.navigation;
    fileText = source.fileText;
}

bool GuiRootGroupDef::Load( const PTree& node )
{
    bool isSound = GuiDefKind::Load( node );
    for ( const char* key : { "id", "width", "height" } )
        if ( !FindGuiKey( node, key ) )
        {
            Assert( Message( "Corrupted GUI file: Missing requiered field: GUI.", key ) );
            return false;
        }
    id = *FindGuiKey( node, "id" );
    if ( const PTree* layout = FindGuiBlock( node, "layout" ) )
        isSound &= LoadLayout( *layout );
    if ( const PTree* graph = FindGuiBlock( node, "navigation" ) )
    {
        navigation.Load( *graph );
        if ( FindGuiBlock( *graph, "events" ) )
            Assert( "not supported " );
    }
    if ( const PTree* block = FindGuiBlock( node, "shortcuts" ) )
        LoadShortcuts( *block );
    ReportUnknownGuiKeys( node, "GUI",
        [this]( UtfStringView key, const PTree& value )
        {
            constexpr UtfStringView cOwn[] = { "id", "layout", "navigation", "shortcuts" };
            return HasKey( key ) || std::ranges::find( cOwn, key ) != std::end( cOwn ) ||
                   FindGuiKey( value, "type" );
        } );
    return isSound;
}

bool GuiRootGroupDef::LoadLayout( const PTree& layout )
{
    bool isSound = true;
    for ( const auto& [name, item] : layout )
    {
        const UtfString* kind = FindGuiKey( item, "type" );
        if ( kind && item.GetValue().empty() )
            isSound &= LoadChild( name, *kind, item );
        else if ( !kind && IsLoggingEnabled() )
            LogWithLocation( Message( "Warning: missing type of item ", name.View(), " at ", id.View() ) );
    }
    return isSound;
}

void GuiRootGroupDef::LoadShortcuts( const PTree& block )
{
    for ( const auto& [name, shortcut] : block )
        if ( GuiInputCode code; GuiInputCodeFromName( name, code ) )
            shortcuts[code] = shortcut.GetValue();
        else if ( IsLoggingEnabled() )
            LogWithLocation( Message( "Error: Invalid shortcut input: ", name.View() ) );
}

void GuiRootGroupDef::Save( PTree& file ) const
{
    PTree& node = file.AddChild( "GUI" );
    WriteGuiKey( node, "id", id );
    GuiGroupDef::GetKeys().Save( *this, node );
    GetKeys().Save( *this, node );
    navigation.Save( node.AddChild( "navigation" ) );
    if ( !shortcuts.empty() )
    {
        PTree& block = node.AddChild( "shortcuts" );
        for ( const auto& [code, path] : Map<GuiInputCode, UtfString>( shortcuts.begin(), shortcuts.end() ) )
            WriteGuiKey( block, GuiInputCodeName( code ), path );
    }
    SaveChildren( node.AddChild( "layout" ) );
    SaveCommon( node );
}

void GuiRootGroupDef::SaveProperties( PTree& ) const
{
    VORL_ABORT( "!\"Not expected to be called\"" );
}

} // namespace Vorl
