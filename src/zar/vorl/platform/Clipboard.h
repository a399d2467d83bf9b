#pragma once

#include <optional>

#include <vorl/base/UtfString.h>

namespace Vorl
{

/// The clipboard's text byte for byte, or nothing when it holds none or another program has it open.
std::optional<UtfString> GetClipboardText();

/// Takes the text into one of the caller's, which stays as it is when the answer is false.
bool GetClipboardText( UtfString& text );

} // namespace Vorl
