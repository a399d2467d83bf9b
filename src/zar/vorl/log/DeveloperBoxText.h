#pragma once

#include <string_view>

namespace Vorl
{

class Message;

/// Appends a message or a stack trace as the developer box shows it: long lines are broken, lines end with
/// "\r\n", and where the script interpreter stands in a trace, the script's name stands instead.
void AppendDeveloperBoxText( Message& shown, std::string_view text );

} // namespace Vorl
