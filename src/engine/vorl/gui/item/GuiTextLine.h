#pragma once

#include <vorl/gui/definition/GuiTextLineDef.h>
#include <vorl/gui/item/GuiItem.h>
#include <vorl/gui/text/TextLayout.h>

namespace Vorl
{

/// Shows a text: translated if its definition says so, with the markup of ParseMarkup, and as large as that comes out.
/// Characters are counted in UTF-16 units of what is shown.
class GuiTextLine : public GuiItem
{
public:
    GuiTextLine( const GuiTextLineDef& def, GuiScene& scene, Math::Vector2 maxSize = {} );

    /// As it was set: the key, where it is translated.
    const UtfString& GetText() const { return m_text; }

    /// Lays it out at once.
    void SetText( UtfStringView text );

    /// Plain text is shown as it stands: no translation, markup or capitals.
    void SetPlainText( bool isPlain );

    /// Every character is drawn as "*".
    void SetPassword( bool isPassword );

    /// The characters that are on the screen.
    UtfString GetShownText() const;

    const TextLayout& GetLayout() const { return m_layout; }

    float GetTextWidth() const { return m_layout.GetSize().x; }

    float GetLineHeight() const { return m_layout.GetLineHeight(); }

    // See TextLayout.

    float GetCharAdvance( int index ) const { return m_layout.GetCharAdvance( index ); }

    TextPlace GetCharLineAndColumn( int index ) const { return m_layout.GetCharLineAndColumn( index ); }

    float GetCharX( int line, int column ) const { return m_layout.GetCharX( line, column ); }

    TextRow GetRowLayout( int firstIndex ) const { return m_layout.GetRowLayout( firstIndex ); }

    void Refresh() override;
    void Invalidate() override;

    static void Describe( TypeBuilder<GuiTextLine>& type );

private:
    bool SetProperty( UtfStringView key, const ValueVariant& value ) override;
    void BuildShape( GuiShape& shape ) override;

    /// Makes the characters from the text, and lays them out if they are others now.
    void Compose();
    void LayOutText();

    UtfString m_text;
    bool m_translates;
    bool m_hasCapitals;
    bool m_isPlain = false;
    bool m_isPassword = false;
    std::uint64_t m_seenTranslations = 0;
    Math::Vector2 m_maxSize;
    SharedPtr<const GuiTextStyleDef> m_style;
    SharedPtr<Font> m_font;      ///< null when the system has none at all
    Vector<ShownField> m_fields; ///< in the characters
    Vector<TextChar> m_characters;
    TextLayout m_layout;
};

/// Text that is broken into rows of a greatest width. Rows beyond its greatest height are not drawn.
class GuiTextBox : public GuiTextLine
{
public:
    GuiTextBox( const GuiTextBoxDef& def, GuiScene& scene )
        : GuiTextLine( def, scene, def.max_size )
    {
    }
};

} // namespace Vorl
