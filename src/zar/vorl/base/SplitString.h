#pragma once

#include <vorl/base/SmallVector.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

/// The pieces of a text between any of the delimiters, as views into the text. It stays the caller's: a
/// temporary text takes its pieces along.
///
/// Every delimiter separates two pieces, and an empty text has none. With `compress` runs of delimiters count
/// as one and those at the ends as none, so that no piece is empty. A piece that begins with one of the quotes
/// reaches to the same quote again, whatever lies between.
SmallVector<UtfStringView, 3> SplitStringAnyOf(
    UtfStringView text, UtfStringView delimiters, bool compress = false, UtfStringView quotes = {} );

/// The pieces of SplitStringAnyOf as texts of their own, in place of what `tokens` held.
Vector<UtfString>& SplitString( Vector<UtfString>& tokens, UtfStringView text, UtfStringView delimiters,
    bool compress = false, UtfStringView quotes = {} );

} // namespace Vorl
