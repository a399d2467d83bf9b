#pragma once

#include <functional>

#include <vorl/base/UtfString.h>
#include <vorl/math/Vector2.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

class GuiTextLine;

/// The text of a field with its cursor and its history of changes. It counts in UTF-16 units and keeps pairs whole.
class GuiTextEditor
{
public:
    /// Above all characters.
    enum Key : int
    {
        Left = 0x200000,
        Right,
        Up,
        Down,
        LineStart,
        LineEnd,
        TextStart,
        TextEnd,
        PageUp,
        PageDown,
        Delete,
        Backspace,
        Undo,
        Redo
    };

    struct Engine;

    /// `getLayout` gives the item that shows the text, or null. A `limit` of 0 is none.
    GuiTextEditor( std::function<GuiTextLine*()> getLayout, bool isSingleLine, std::size_t limit );
    ~GuiTextEditor();

    UtfString GetText() const;

    /// Forgets the history; the cursor stays, as far as the text reaches.
    void SetText( UtfStringView text );

    int GetCursor() const;
    void Click( Math::Vector2 placeInText );
    void Press( Key key );

    /// What would make the text longer than its limit is left out.
    void Type( char32_t character );

private:
    UniquePtr<Engine> m_engine;
};

} // namespace Vorl
