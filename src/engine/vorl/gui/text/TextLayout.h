#pragma once

#include <vorl/base/ArrayView.h>
#include <vorl/gui/text/TextMarkup.h>
#include <vorl/math/Vector2.h>

namespace Vorl
{

class Font;

struct TextPlace
{
    int line = 0;
    int column = 0;
};

struct TextRow
{
    int first = 0;
    int count = 0;   ///< with the blanks or the line break that end it
    float width = 0; ///< without the blanks at which it was broken
    float top = 0;
    float height = 0;
};

/// Puts characters side by side, with kerning, and breaks them into rows: at line breaks, at blanks where a row is
/// full, and inside a word only if that is longer than a row. Indices count UTF-16 units; the second half of a pair
/// has no width. There is always a row, also for no text and behind a last line break.
class TextLayout
{
public:
    struct Settings
    {
        float charHeight = 20;
        float spaceWidth = 0; ///< 0 is that of the font
        float maxWidth = 0;   ///< 0 is no limit
    };

    struct Unit
    {
        float x = 0; ///< in its row
        float advance = 0;
        std::uint32_t glyph = 0;
        int character = -1; ///< which of those that were given it draws; -1 for none
    };

    /// Without a font only blanks have a width.
    void LayOut( ArrayView<const TextChar> characters, Font* font, const Settings& settings );

    Math::Vector2 GetSize() const { return { m_width, m_lineHeight * float( m_rows.size() ) }; }

    float GetLineHeight() const { return m_lineHeight; }

    const Vector<TextRow>& GetRows() const { return m_rows; }

    const Vector<Unit>& GetUnits() const { return m_units; }

    /// An index past the last character is reported and gives 0.
    float GetCharAdvance( int index ) const;

    /// The end of the text has a place too; what lies beyond gets that.
    TextPlace GetCharLineAndColumn( int index ) const;

    /// The column behind the last of a row is its end. What lies beyond is reported and gives 0.
    float GetCharX( int line, int column ) const;

    /// The row that has this character.
    TextRow GetRowLayout( int index ) const { return m_rows[GetCharLineAndColumn( index ).line]; }

private:
    /// Ends the last row before a unit, which begins the next. Answers how wide that is so far.
    float BreakRow( int at, float width );

    Vector<Unit> m_units;
    Vector<TextRow> m_rows{ TextRow() };
    float m_width = 0;
    float m_lineHeight = 0;
};

} // namespace Vorl
