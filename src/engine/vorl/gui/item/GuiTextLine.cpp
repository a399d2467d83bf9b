#include <vorl/gui/item/GuiTextLine.h>

#include <algorithm>

#include <vorl/base/Utf8.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/gui/definition/GuiResources.h>
#include <vorl/gui/text/Dictionary.h>
#include <vorl/gui/text/Font.h>

namespace Vorl
{

using Math::Vector2;

/// The sizes in pixels at which glyphs are drawn into the atlas. Larger text is scaled up.
static constexpr float cDistanceFieldSize = 48, cLargestGlyphSize = 256;

/// A file of that name may have come or changed since the definition was read, which has told when there is none.
static SharedPtr<const GuiTextStyleDef> FindStyle( const GuiTextLineDef& def )
{
    if ( !def.style_name.empty() )
        if ( const auto file = ResourceManager::Instance()->LoadOnce<GuiTextStyleFile>(
                 IdString( def.style_name ), false ) )
            return file->style;
    return def.style ? def.style : MakeShared<GuiTextStyleDef>();
}

/// What a definition says to be a key; values of a model are not asked for that.
static void ReportMissingKey( const GuiTextLineDef& def, GuiManager& manager )
{
    const bool isValue =
        def.content.View().find( "<$" ) != UtfStringView::npos || def.bindings.contains( "content" );
    const Dictionary& dictionary = *Dictionary::Instance();
    if ( UtfString text; !def.translate || def.content.empty() || isValue ||
                         dictionary.FindTranslation( def.content, text ) || !dictionary.HasLanguage() )
        return;
    const UtfString language = g_languages.Get();
    manager.LogNews( Message( "ERROR: no localizations.csv has a text for '", def.content.View(), "'",
        language.empty() ? "" : " in ", language.View() ) );
}

GuiTextLine::GuiTextLine( const GuiTextLineDef& def, GuiScene& scene, Vector2 maxSize )
    : GuiItem( def, scene )
    , m_text( def.content )
    , m_translates( def.translate )
    , m_hasCapitals( def.capitals )
    , m_maxSize( maxSize )
    , m_style( FindStyle( def ) )
    , m_font( scene.GetFonts().Get( m_style->font ) )
{
    ReportMissingKey( def, scene.GetManager() );
    LayOutText(); // the characters come with the first Refresh, when it knows its model
}

void GuiTextLine::SetText( UtfStringView text )
{
    m_text = UtfString( text );
    Compose();
}

void GuiTextLine::SetPlainText( bool isPlain )
{
    if ( std::exchange( m_isPlain, isPlain ) != isPlain )
        Compose();
}

void GuiTextLine::SetPassword( bool isPassword )
{
    if ( std::exchange( m_isPassword, isPassword ) != isPassword )
        Compose();
}

UtfString GuiTextLine::GetShownText() const
{
    UtfString text;
    for ( const TextChar& character : m_characters )
        text += EncodeUtf8CodePoint( character.code );
    return text;
}

bool GuiTextLine::SetProperty( UtfStringView key, const ValueVariant& value )
{
    if ( key != "content" )
        return GuiItem::SetProperty( key, value );
    SetText( GuiValueToText( value ) );
    return true;
}

void GuiTextLine::Refresh()
{
    GuiItem::Refresh();
    const auto isShown = [model = GetModel()]( const ShownField& field ) { return field.IsIn( model ); };
    if ( m_seenTranslations != Dictionary::Instance()->GetEdition() ||
         !std::ranges::all_of( m_fields, isShown ) )
        Compose();
}

void GuiTextLine::Invalidate()
{
    LayOutText();
}

void GuiTextLine::Compose()
{
    m_seenTranslations = Dictionary::Instance()->GetEdition();
    UtfString text = m_text;
    if ( m_translates && !m_isPlain )
        Dictionary::Instance()->FindTranslation( m_text, text );
    m_fields.clear();
    Vector<TextChar> characters =
        m_isPlain ? ParsePlainText( text ) : ParseMarkup( text, GetModel(), m_fields );
    for ( TextChar& character : characters )
        if ( m_isPassword )
            character.code = '*';
        else if ( m_hasCapitals && !m_isPlain )
            character.code = ToCapital( character.code );
    if ( characters == m_characters )
        return;
    m_characters = std::move( characters );
    LayOutText();
}

void GuiTextLine::LayOutText()
{
    m_layout.LayOut( m_characters, m_font.get(), { m_style->char_height, m_style->space_size, m_maxSize.x } );
    SetContentSize( Vector2::Zip( m_layout.GetSize(), m_maxSize,
        []( float size, float limit ) { return limit > 0 ? std::min( size, limit ) : size; } ) );
    SetNeedsShape();
}

void GuiTextLine::BuildShape( GuiShape& shape )
{
    const GuiTextStyleDef& style = *m_style;
    if ( !m_font || !( style.char_height > 0 ) )
        return;
    // Drawn as large as it comes to lie in the view, so that it is sharp.
    const bool isField = style.IsDistanceField();
    const float height = style.char_height * m_placement.restScale;
    const float pixelSize = isField ? cDistanceFieldSize
                                    : std::fmin( std::fmax( std::round( height ), 1.0f ), cLargestGlyphSize );
    const float scale = style.char_height / pixelSize;
    const float baseLine = m_font->GetAscender() * style.char_height;

    for ( const TextRow& row : m_layout.GetRows() )
    {
        if ( m_maxSize.y > 0 && row.top > 0 && row.top + row.height > m_maxSize.y )
            break;
        for ( const TextLayout::Unit& unit :
            ArrayView( m_layout.GetUnits().data() + row.first, std::size_t( row.count ) ) )
        {
            if ( unit.character < 0 )
                continue;
            const GlyphAtlas::Entry glyph =
                GetScene().GetAtlas().Get( *m_font, unit.glyph, int( pixelSize ), isField );
            if ( glyph.page < 0 )
                continue;
            if ( shape.runs.empty() || shape.runs.back().pageIndex != glyph.page )
                shape.BeginRun( { .kind = GuiDrawRun::Kind::Text, .style = m_style }, glyph.page );
            const Vector2 pen( unit.x, row.top + baseLine );
            const Math::Vector3 color = m_characters[unit.character].color.value_or(
                style.color_enabled && !style.gradient_enabled ? style.color : Math::Vector3( 1 ) );
            shape.AddBox( { pen + glyph.box.min * scale, pen + glyph.box.max * scale }, glyph.uv,
                { color.x, color.y, color.z, style.alpha } );
        }
    }
}

} // namespace Vorl
