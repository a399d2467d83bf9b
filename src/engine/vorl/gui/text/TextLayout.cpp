#include <vorl/gui/text/TextLayout.h>

#include <algorithm>

#include <vorl/gui/text/Font.h>
#include <vorl/report/Report.h>

namespace Vorl
{

void TextLayout::LayOut( ArrayView<const TextChar> characters, Font* font, const Settings& settings )
{
    m_lineHeight = settings.charHeight * ( font ? font->GetLineHeight() : 1 );
    m_width = 0;
    m_units.clear();
    m_rows.assign( 1, TextRow{ .height = m_lineHeight } );

    const float spaceWidth = settings.spaceWidth != 0 || !font
                                 ? settings.spaceWidth
                                 : font->GetGlyph( ' ' ).advance * settings.charHeight;
    float pen = 0;
    int wordStart = 0;       // behind the last blank
    float widthAtBlanks = 0; // of the row before the blanks there
    for ( std::size_t i = 0; i < characters.size(); ++i )
    {
        const char32_t code = characters[i].code;
        const int index = int( m_units.size() );
        Unit unit;
        if ( code == ' ' || code == '\t' )
        {
            if ( wordStart != index || index == m_rows.back().first )
                widthAtBlanks = pen;
            wordStart = index + 1;
            unit.advance = spaceWidth;
        }
        else if ( code > ' ' && font )
        {
            const Font::Glyph glyph = font->GetGlyph( code );
            unit = { 0, glyph.advance * settings.charHeight, glyph.index, int( i ) };
            if ( index > 0 && m_units.back().character >= 0 )
            {
                const float kerning =
                    font->GetKerning( m_units.back().glyph, glyph.index ) * settings.charHeight;
                m_units.back().advance += kerning;
                pen += kerning;
            }
            // First the word goes to a row of its own; if it is too long for that, it is cut.
            while ( settings.maxWidth > 0 && pen + unit.advance > settings.maxWidth &&
                    index > m_rows.back().first )
            {
                const bool atBlanks = wordStart > m_rows.back().first;
                pen = BreakRow( atBlanks ? wordStart : index, atBlanks ? widthAtBlanks : pen );
            }
        }
        unit.x = pen;
        pen += unit.advance;
        m_units.push_back( unit );
        if ( characters[i].isPair )
            m_units.push_back( { .x = pen } );
        if ( code == '\n' )
            pen = BreakRow( int( m_units.size() ), pen );
    }
    BreakRow( int( m_units.size() ), pen );
    m_rows.pop_back();
}

float TextLayout::BreakRow( int at, float width )
{
    TextRow& row = m_rows.back();
    row.count = at - row.first;
    row.width = width;
    m_width = std::max( m_width, width );
    m_rows.push_back( { .first = at, .top = row.top + m_lineHeight, .height = m_lineHeight } );

    float pen = 0;
    for ( auto unit = m_units.begin() + at; unit != m_units.end(); ++unit )
        unit->x = std::exchange( pen, pen + unit->advance );
    return pen;
}

float TextLayout::GetCharAdvance( int index ) const
{
    if ( std::size_t( index ) < m_units.size() )
        return m_units[index].advance;
    Assert( "out of range" );
    return 0;
}

TextPlace TextLayout::GetCharLineAndColumn( int index ) const
{
    index = std::clamp( index, 0, int( m_units.size() ) );
    const auto row = std::ranges::upper_bound( m_rows, index, {}, &TextRow::first ) - 1;
    return { int( row - m_rows.begin() ), index - row->first };
}

float TextLayout::GetCharX( int line, int column ) const
{
    if ( std::size_t( line ) >= m_rows.size() || column < 0 || column > m_rows[line].count )
    {
        Assert( "i >= charNo" );
        return 0;
    }
    if ( column == 0 )
        return 0;
    const Unit& before = m_units[m_rows[line].first + column - 1];
    return before.x + before.advance;
}

} // namespace Vorl
