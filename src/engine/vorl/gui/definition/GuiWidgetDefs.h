#pragma once

#include <vorl/gui/definition/GuiNavGraphDef.h>

namespace Vorl
{

// What navigation graphs say of each kind of widget. The initialisers are the values of definitions that are made
// in code; where files have other defaults, the tables of keys say so.

struct GuiButtonDef : GuiNavNodeKind<GuiButtonDef, GuiNavNodeDef, GUI_NAV_NODE_BUTTON>
{
    static GuiKeys<GuiButtonDef> GetKeys();
    static void Describe( TypeBuilder<GuiButtonDef>& type );

    UtfString popup_gui_id;            ///< the screen that asks before the button acts; empty for none
    UtfString popup_confirmation_node; ///< its node that says yes
};

struct GuiKnobDef : GuiNavNodeKind<GuiKnobDef, GuiNavNodeDef, GUI_NAV_NODE_KNOB>
{
    static GuiKeys<GuiKnobDef> GetKeys();
    static void Describe( TypeBuilder<GuiKnobDef>& type );

    float angle0 = -120; ///< in degrees, at `value0`
    float angle1 = 120;
    float value0 = 0.125f;
    float value1 = 8;
    float value = 1;
};

struct GuiSliderNodeDef : GuiNavNodeKind<GuiSliderNodeDef, GuiNavNodeDef, GUI_NAV_NODE_SLIDER>
{
    static GuiKeys<GuiSliderNodeDef> GetKeys();
    static void Describe( TypeBuilder<GuiSliderNodeDef>& type );

    bool horizontal = false;
    float min = 0;
    float max = 1;
    float change = 0.1f; ///< one step
    float default_value = 0;
};

enum class GuiListType : std::int32_t
{
    Auto,    ///< scrolls by itself
    Buttons, ///< follows the selection along its axis
    Custom   ///< follows it along both
};

struct GuiScrollListDef : GuiNavNodeKind<GuiScrollListDef, GuiNavNodeDef, GUI_NAV_NODE_SCROLL_LIST>
{
    static GuiKeys<GuiScrollListDef> GetKeys();
    static void Describe( TypeBuilder<GuiScrollListDef>& type );
    void Load( const PTree& entry ) override;

    bool HasKey( UtfStringView key ) const override
    {
        return key == "navigation" || GuiNavNodeKind::HasKey( key );
    }

    void Save( PTree& entry ) const override;

    bool horizontal = false;
    bool loop = false;
    bool animation = false;
    bool scroll_follow_selection = true; ///< not in GUI files
    float spacing = 0;
    std::int32_t items_number = 1;
    std::int32_t frames = 30; ///< the length of the animation by which it scrolls itself
    bool auto_scroll = true;
    float delay = 0;
    GuiListType list_type = GuiListType::Auto;
    GuiNavGraphDef navigation; ///< of the entries
};

/// One page of a tab.
struct GuiSubTabDef
{
    static void Describe( TypeBuilder<GuiSubTabDef>& type );

    UtfString path; ///< the id of its group in "subtabs"
    GuiNavGraphDef navigation;
};

struct GuiTabDef : GuiNavNodeKind<GuiTabDef, GuiNavNodeDef, GUI_NAV_NODE_TAB>
{
    static void Describe( TypeBuilder<GuiTabDef>& type );
    void Load( const PTree& entry ) override;

    bool HasKey( UtfStringView key ) const override
    {
        return key == "buttons" || key == "subtabs" || GuiNavNodeKind::HasKey( key );
    }

    void Save( PTree& entry ) const override;

    GuiNavGraphDef navigation; ///< of the headers
    Map<IdString, GuiSubTabDef> subtabs;
};

struct GuiTabHeaderDef : GuiNavNodeKind<GuiTabHeaderDef, GuiButtonDef, GUI_NAV_NODE_TAB_HEADER>
{
    static GuiKeys<GuiTabHeaderDef> GetKeys();

    UtfString subtab_id; ///< the page that it shows
};

struct GuiTextEditNodeDef : GuiNavNodeKind<GuiTextEditNodeDef, GuiButtonDef, GUI_NAV_NODE_TEXT_EDIT>
{
    static GuiKeys<GuiTextEditNodeDef> GetKeys();
    static void Describe( TypeBuilder<GuiTextEditNodeDef>& type );

    UtfString default_text;
    std::uint16_t max_char_count = 0; ///< in UTF-16 units; 0 is no limit
    bool pswrd_mode = false;
    bool filename_mode = false;
};

struct GuiTextBoxEditNodeDef
    : GuiNavNodeKind<GuiTextBoxEditNodeDef, GuiTextEditNodeDef, GUI_NAV_NODE_TEXTBOX_EDIT>
{
};

} // namespace Vorl
