#pragma once

#include <vorl/base/StringHash.h>
#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>
#include <vorl/math/Vector3.h>

namespace Vorl
{

class GuiModel;

/// A character as it is shown.
struct TextChar
{
    char32_t code = 0;
    Optional<Math::Vector3> color = {}; ///< in place of the style's
    bool isPair = code > 0xFFFF;        ///< it counts as two units, whatever is drawn for it

    bool operator==( const TextChar& ) const = default;
};

/// The characters of a text as it stands.
Vector<TextChar> ParsePlainText( UtfStringView text );

/// The characters of a text where `<color=255,0,0>` to `</color>` colours, `<br>` breaks the line, and `<$field>`
/// stands for a value of the model, itself as plain text, or for nothing. Other tags are shown.
Vector<TextChar> ParseMarkup( UtfStringView text, const GuiModel* model );

char32_t ToCapital( char32_t character );

} // namespace Vorl
