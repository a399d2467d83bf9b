#pragma once

#include <vorl/base/StringHash.h>
#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>
#include <vorl/data/Database.h>
#include <vorl/math/Vector3.h>

namespace Vorl
{

class GuiModel;

/// What a text shows of its model: nothing where that has no such value.
struct ShownField
{
    StringHash key;
    Optional<ValueVariant> value;

    bool IsIn( const GuiModel* model ) const;
};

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
/// stands for a value of the model, itself as plain text, or for nothing. Other tags are shown. Its fields are added to
/// those given.
Vector<TextChar> ParseMarkup( UtfStringView text, const GuiModel* model, Vector<ShownField>& fields );

char32_t ToCapital( char32_t character );

} // namespace Vorl
