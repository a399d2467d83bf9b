#pragma once

#include <vorl/report/Report.h>

namespace Vorl
{

/// Writes one line to standard output and the outlet; the listeners know of it already.
/// Without a location it holds the time and the message alone.
void WriteLogLine( const char* message, const std::source_location* location );

/// Writes text to standard output, which is also where a debugger shows it.
void WriteToConsoleAndDebugger( const char* text );

} // namespace Vorl
