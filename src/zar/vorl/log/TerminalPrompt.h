#pragma once

#include <vorl/log/DeveloperBox.h>

namespace Vorl
{

/// Whether the program runs in the foreground of a terminal.
bool IsTerminalAtHand();

/// Writes the box to the terminal and reads the number of the button there.
const DeveloperBoxButton* PromptOnTerminal( const DeveloperBox& box );

} // namespace Vorl
