#include <vorl/gui/navigation/GuiTextEditor.h>

#include <cstring>

#include <vorl/base/Utf8.h>
#include <vorl/base/WideText.h>
#include <vorl/gui/item/GuiTextLine.h>
#include <vorl/report/Report.h>

#define STB_TEXTEDIT_CHARTYPE char16_t
#include <stb_textedit.h>

namespace Vorl
{

struct GuiTextEditor::Engine
{
    bool IsInsidePair( int index ) const
    {
        return index > 0 && index < int( text.size() ) && ( text[index] & 0xFC00 ) == 0xDC00;
    }

    float GetWidth( int index ) const
    {
        const GuiTextLine* item = getLayout();
        return text[index] == '\n' ? -1 : item ? item->GetCharAdvance( GetShownIndex( *item, index ) ) : 0;
    }

    static int GetShownIndex( const GuiTextLine& item, int index )
    {
        return std::min( index, int( item.GetLayout().GetUnits().size() ) - 1 );
    }

    void LayOutRow( StbTexteditRow& out, int first ) const
    {
        const GuiTextLine* item = getLayout();
        if ( !item )
            Assert( "false" );
        const TextRow row = item ? item->GetRowLayout( first ) : TextRow();
        const int rest = int( text.size() ) - first, count = row.first + row.count - first;
        out = { 0, row.width, row.height, 0, row.height, count > 0 ? std::min( count, rest ) : rest };
    }

    std::function<GuiTextLine*()> getLayout;
    bool isSingleLine;
    std::size_t limit;
    WideString text{};
    STB_TexteditState state{};
};

} // namespace Vorl

#define STB_TEXTEDIT_STRING Vorl::GuiTextEditor::Engine
#define STB_TEXTEDIT_STRINGLEN( engine ) int( ( engine )->text.size() )
#define STB_TEXTEDIT_LAYOUTROW( row, engine, first ) ( engine )->LayOutRow( *( row ), first )
#define STB_TEXTEDIT_GETWIDTH( engine, first, i ) ( engine )->GetWidth( ( first ) + ( i ) )
#define STB_TEXTEDIT_GETWIDTH_NEWLINE -1
#define STB_TEXTEDIT_KEYTOTEXT( key ) -1
#define STB_TEXTEDIT_GETCHAR( engine, i ) ( engine )->text[i]
#define STB_TEXTEDIT_NEWLINE u'\n'
#define STB_TEXTEDIT_DELETECHARS( engine, i, count ) ( engine )->text.erase( i, count )
#define STB_TEXTEDIT_INSERTCHARS( engine, i, units, count )                                                  \
    ( ( engine )->text.insert( i, units, count ), true )
#define STB_TEXTEDIT_K_SHIFT 0x40000000
#define STB_TEXTEDIT_K_LEFT Vorl::GuiTextEditor::Left
#define STB_TEXTEDIT_K_RIGHT Vorl::GuiTextEditor::Right
#define STB_TEXTEDIT_K_UP Vorl::GuiTextEditor::Up
#define STB_TEXTEDIT_K_DOWN Vorl::GuiTextEditor::Down
#define STB_TEXTEDIT_K_PGUP Vorl::GuiTextEditor::PageUp
#define STB_TEXTEDIT_K_PGDOWN Vorl::GuiTextEditor::PageDown
#define STB_TEXTEDIT_K_LINESTART Vorl::GuiTextEditor::LineStart
#define STB_TEXTEDIT_K_LINEEND Vorl::GuiTextEditor::LineEnd
#define STB_TEXTEDIT_K_TEXTSTART Vorl::GuiTextEditor::TextStart
#define STB_TEXTEDIT_K_TEXTEND Vorl::GuiTextEditor::TextEnd
#define STB_TEXTEDIT_K_DELETE Vorl::GuiTextEditor::Delete
#define STB_TEXTEDIT_K_BACKSPACE Vorl::GuiTextEditor::Backspace
#define STB_TEXTEDIT_K_UNDO Vorl::GuiTextEditor::Undo
#define STB_TEXTEDIT_K_REDO Vorl::GuiTextEditor::Redo
#define STB_TEXTEDIT_IMPLEMENTATION
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb_textedit.h>

namespace Vorl
{

GuiTextEditor::GuiTextEditor( std::function<GuiTextLine*()> getLayout, bool isSingleLine, std::size_t limit )
    : m_engine( MakeUnique<Engine>( Engine{ std::move( getLayout ), isSingleLine, limit } ) )
{
    SetText( {} );
}

GuiTextEditor::~GuiTextEditor() = default;

UtfString GuiTextEditor::GetText() const
{
    return WideToUtf8( m_engine->text );
}

void GuiTextEditor::SetText( UtfStringView text )
{
    m_engine->text = Utf8ToWide( text );
    const int cursor = std::min( GetCursor(), int( m_engine->text.size() ) );
    stb_textedit_initialize_state( &m_engine->state, m_engine->isSingleLine );
    m_engine->state.cursor = cursor + m_engine->IsInsidePair( cursor );
}

int GuiTextEditor::GetCursor() const
{
    return m_engine->state.cursor;
}

void GuiTextEditor::Click( Math::Vector2 placeInText )
{
    STB_TexteditState& state = m_engine->state;
    stb_textedit_click( m_engine.get(), &state, placeInText.x, placeInText.y );
    state.cursor += m_engine->IsInsidePair( state.cursor );
}

void GuiTextEditor::Press( Key key )
{
    STB_TexteditState& state = m_engine->state;
    if ( const GuiTextLine* item = m_engine->getLayout();
         item && key == Up && !m_engine->isSingleLine && state.cursor == int( m_engine->text.size() ) )
    {
        // The library takes the end of the text for the start of a further row.
        const TextPlace place = item->GetCharLineAndColumn( state.cursor );
        if ( place.line > 0 )
            Click( { item->GetCharX( place.line, place.column ),
                ( float( place.line ) - 0.5f ) * item->GetLineHeight() } );
        return;
    }
    if ( key == Delete || key == Backspace )
        if ( const int first = state.cursor - ( key == Delete ? 0 : 2 ); m_engine->IsInsidePair( first + 1 ) )
        {
            state.select_start = first;
            state.select_end = first + 2;
        }
    stb_textedit_key( m_engine.get(), &state, key );
    if ( m_engine->IsInsidePair( state.cursor ) )
        state.cursor += key == Left || ( key == Up && m_engine->isSingleLine ) ? -1 : 1;
}

void GuiTextEditor::Type( char32_t character )
{
    WideString units = Utf8ToWide( EncodeUtf8CodePoint( character ) );
    const bool fits = m_engine->limit == 0 || m_engine->text.size() + units.size() <= m_engine->limit;
    if ( fits && !( character == '\n' && m_engine->isSingleLine ) )
        stb_textedit_paste( m_engine.get(), &m_engine->state, units.data(), int( units.size() ) );
}

} // namespace Vorl
