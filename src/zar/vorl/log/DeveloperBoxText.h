#pragma once

#include <string_view>

namespace Vorl
{

class Message;

/// Appends a message or a stack trace as the developer box shows it: long lines are broken, lines end with
/// "\r\n", and where the script interpreter stands in a trace, the script's name stands instead.
void AppendDeveloperBoxText( Message& shown, std::string_view text );

/// Appends as much of a text as so many lines of that length hold, with longer ones broken, and answers how many lines
/// were left out. They end with "\n".
std::size_t AppendFittingText(
    Message& shown, std::string_view text, std::size_t lines, std::size_t lineLength );

} // namespace Vorl
