#include <vorl/gui/definition/GuiWidgetDefs.h>

#include <vorl/gui/definition/GuiKeyForms.h>
#include <vorl/reflection/Explain.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiButtonDef, GuiKnobDef, GuiSliderNodeDef, GuiScrollListDef,
    GuiSubTabDef, GuiTabDef, GuiTabHeaderDef, GuiTextEditNodeDef, GuiTextBoxEditNodeDef>();

GuiKeys<GuiButtonDef> GuiButtonDef::GetKeys()
{
    static constexpr GuiKey<GuiButtonDef> cRows[] = {
        Key<&GuiButtonDef::popup_gui_id>( "popup_gui_id", "" )
            .IfChanged()
            .Means( "name of the `.gui` file that asks before the button acts" ),
        Key<&GuiButtonDef::popup_confirmation_node>( "popup_confirmation_node", "" )
            .IfChanged()
            .Means( "path of the button in it that says yes" ) };
    return cRows;
}

void GuiButtonDef::Describe( TypeBuilder<GuiButtonDef>& type )
{
    Explain(
        type, "With `active` and `active_selected` among its children it goes on and off: a check box." );
    GetKeys().Describe( type.Base<GuiNavNodeDef>() );
}

GuiKeys<GuiKnobDef> GuiKnobDef::GetKeys()
{
    static constexpr GuiKey<GuiKnobDef> cRows[] = {
        Key<&GuiKnobDef::value0>( "value0", "0" ).IfChanged().Field( nullptr ),
        Key<&GuiKnobDef::value1>( "value1", "1" ).IfChanged().Field( nullptr ),
        Key<&GuiKnobDef::angle0>( "angle0", "-120" ).IfChanged().Field( nullptr ),
        Key<&GuiKnobDef::angle1>( "angle1", "120" ).IfChanged().Field( nullptr ),
        Key<&GuiKnobDef::value>( "value", "0.5" ).IfChanged().Field( nullptr ) };
    return cRows;
}

void GuiKnobDef::Describe( TypeBuilder<GuiKnobDef>& type )
{
    Explain(
        type, "Its group has a child `rotor`, which turns from `angle0` to `angle1` as one drags it up." );
    GetKeys().Describe( type.Base<GuiNavNodeDef>() );
}

GuiKeys<GuiSliderNodeDef> GuiSliderNodeDef::GetKeys()
{
    using Def = GuiSliderNodeDef;
    static constexpr GuiKey<Def> cRows[] = {
        Key<&Def::horizontal, GuiForm::Horizontal>( "direction", "vertical" ).Field( "horizontal" ),
        Key<&Def::max>( "max", "1" ), Key<&Def::min>( "min", "0" ),
        Key<&Def::change>( "change", "0.1" ).Means( "one step of keys" ),
        Key<&Def::default_value>( "default", "0" ).Or( "min" ) };
    return cRows;
}

void GuiSliderNodeDef::Describe( TypeBuilder<GuiSliderNodeDef>& type )
{
    Explain( type, "Beside its states, its group has a child `bar` of the type `bar`, whose picture has two "
                   "strips: above that of the filled part, below that of the rest." );
    GetKeys().Describe( type.Base<GuiNavNodeDef>(), { "horizontal", "min", "max", "change", "default" } );
}

static constexpr const char* cListTypes[] = { "auto", "buttons", "custom" };

namespace
{

struct ListTypeForm : GuiForm::Named<cListTypes, GuiListType::Custom>
{
    static void Read( UtfStringView text, GuiListType& type )
    {
        type = GuiListType::Custom;
        if ( !ValueFromName( cListTypes, text, type ) )
            Assert( Message( "ERROR: Unsupported list type: ", text ) );
    }

    /// Archives have it under another name than the field's.
    static bool Serialize( SerializationArchive& archive, GuiListType& type, const char* )
    {
        UtfString text = Write( type );
        if ( archive.Serialize( "alignment", text ) && archive.IsLoading() )
            ValueFromName( cListTypes, text, type = GuiListType::Auto );
        return true;
    }
};

} // namespace

GuiKeys<GuiScrollListDef> GuiScrollListDef::GetKeys()
{
    using Def = GuiScrollListDef;
    static constexpr GuiKey<Def> cRows[] = {
        Key<&Def::horizontal, GuiForm::Horizontal>( "direction", "vertical" ).Field( "horizontal" ),
        Key<&Def::loop, GuiForm::TrueIfOne>( "loop", "0" ),
        Key<&Def::animation, GuiForm::TrueIf<"linear", "none">>( "animation_type", "none" )
            .Field( "animation" ),
        Key<&Def::auto_scroll, GuiForm::TrueIfOne>( "auto_scroll", "0" ),
        Key<&Def::list_type, ListTypeForm>( "list_type", "custom" )
            .Means( "`auto` scrolls by itself, the others follow the selection, `buttons` only in the "
                    "`direction`" ),
        Key<&Def::spacing>( "spacing", "0" ), Key<&Def::items_number>( "items_number", "1" ),
        Key<&Def::frames>( "frames_number", "30" ).Field( "frames" ),
        Key<&Def::delay>( "button_delay", "0" ).Field( "delay" ) };
    return cRows;
}

void GuiScrollListDef::Describe( TypeBuilder<GuiScrollListDef>& type )
{
    Explain( type,
        "Beside its states, its group has a group `mask`, the window, and in that `content_group` with the "
        "entries. The node's block has a `navigation` of its own, with their paths below `content_group`. "
        "A group `vertical_scroll_bar` or `horizontal_scroll_bar` with a `bar` in it scrolls the list." );
    GetKeys().Describe( type.Base<GuiNavNodeDef>(), { "horizontal", "loop", "animation" } );
    type.Field( "scroll_follow_selection", &GuiScrollListDef::scroll_follow_selection );
    GetKeys().Describe( type, { "spacing", "items_number", "frames", "auto_scroll", "delay", "list_type" } );
    type.Field( "navigation", &GuiScrollListDef::navigation );
}

void GuiScrollListDef::Load( const PTree& entry )
{
    GuiNavNodeKind::Load( entry );
    navigation.LoadFrom( entry );
}

void GuiScrollListDef::Save( PTree& entry ) const
{
    GuiNavNodeKind::Save( entry );
    navigation.SaveTo( entry );
}

void GuiSubTabDef::Describe( TypeBuilder<GuiSubTabDef>& type )
{
    type.Field( "path", &GuiSubTabDef::path );
    type.Field( "navigation", &GuiSubTabDef::navigation );
}

void GuiTabDef::Describe( TypeBuilder<GuiTabDef>& type )
{
    Explain( type,
        "Beside its states, its group has the groups `buttons`, with the headers, and `subtabs`, with a "
        "group for each page. So has the node's block: in `buttons` a `navigation` of nodes `tab_header`, "
        "and in `subtabs` each page as `subtab`, with a `navigation` of its own." );
    type.Base<GuiNavNodeDef>().Field( "navigation", &GuiTabDef::navigation );
    type.Field( "subtabs", &GuiTabDef::subtabs );
}

void GuiTabDef::Load( const PTree& entry )
{
    GuiNavNodeKind::Load( entry );
    if ( const PTree* buttons = entry.FindChild( "buttons" ) )
        navigation.LoadFrom( *buttons );
    if ( const PTree* pages = entry.FindChild( "subtabs" ) )
        for ( const auto& [name, page] : *pages )
            if ( page.GetValue() == "subtab" )
                ( subtabs[name.View()] = { name, {} } ).navigation.LoadFrom( page );
}

void GuiTabDef::Save( PTree& entry ) const
{
    GuiNavNodeKind::Save( entry );
    if ( !navigation.nodes.empty() )
        navigation.SaveTo( entry.AddChild( "buttons" ) );
    if ( subtabs.empty() )
        return;
    PTree& pages = entry.AddChild( "subtabs" );
    for ( const auto& [name, page] : subtabs )
        page.navigation.SaveTo( pages.AddChild( page.path, "subtab" ) );
}

GuiKeys<GuiTabHeaderDef> GuiTabHeaderDef::GetKeys()
{
    static constexpr GuiKey<GuiTabHeaderDef> cRows[] = {
        Key<&GuiTabHeaderDef::subtab_id>( "subtab", "ERROR_MISSING_NODE" )
            .Field( "subtab_id" )
            .Means( "the page that it shows" ) };
    return cRows;
}

GuiKeys<GuiTextEditNodeDef> GuiTextEditNodeDef::GetKeys()
{
    using Def = GuiTextEditNodeDef;
    static constexpr GuiKey<Def> cRows[] = {
        Key<&Def::default_text>( "default_text", "" )
            .IfChanged()
            .Means( "what stands in it at first, if its group has no `text`" ),
        Key<&Def::max_char_count>( "max_char_count", "0" ).IfChanged().Means( "0 is no limit" ),
        Key<&Def::pswrd_mode, GuiForm::TrueIfInteger>( "pswrd_mode", "0" )
            .IfChanged()
            .Means( "1 hides what is typed" ),
        Key<&Def::filename_mode, GuiForm::TrueIfInteger>( "filename_mode", "0" )
            .IfChanged()
            .Means( "1 takes only what file names may have" ) };
    return cRows;
}

void GuiTextEditNodeDef::Describe( TypeBuilder<GuiTextEditNodeDef>& type )
{
    Explain( type,
        "A button that is typed into while it is `active`. Beside its states, its group has a `text`, of the "
        "type `text_line` or `text_box`, and a `cursor`, such as a narrow `quad`." );
    GetKeys().Describe( type.Base<GuiButtonDef>() );
}

} // namespace Vorl
