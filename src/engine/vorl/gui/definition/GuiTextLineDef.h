#pragma once

#include <vorl/gui/definition/GuiDef.h>
#include <vorl/gui/definition/GuiTextStyleDef.h>

namespace Vorl
{

/// A line of text, in a style of its own or in one that it names.
class GuiTextLineDef : public GuiDefKind<GuiTextLineDef, GuiDef>
{
public:
    static constexpr const char* cKind = "text_line";
    static GuiKeys<GuiTextLineDef> GetKeys();

    using GuiDefKind::GuiDefKind;

    GuiTextLineDef() { style = nullptr; }

    void SetContent( UtfStringView text ) { content = UtfString( text ); }

    void CopyFrom( const GuiDef& source ) override;
    bool Load( const PTree& node ) override;

    bool HasKey( UtfStringView key ) const override { return key == "style" || GuiDefKind::HasKey( key ); }

    static void Describe( TypeBuilder<GuiTextLineDef>& type );

    UtfString content; ///< the text, or the key of its translation
    bool translate = false;
    bool capitals = false;
    UtfString style_name;
    SharedPtr<GuiTextStyleDef> style = MakeShared<GuiTextStyleDef>(); ///< null when the named one is missing

protected:
    void SaveProperties( PTree& node ) const override;
};

/// Text that is broken into rows.
class GuiTextBoxDef : public GuiDefKind<GuiTextBoxDef, GuiTextLineDef>
{
public:
    static constexpr const char* cKind = "text_box";
    static GuiKeys<GuiTextBoxDef> GetKeys();

    using GuiDefKind::GuiDefKind;

    Math::Vector2 max_size; ///< 0 is no limit
};

} // namespace Vorl
