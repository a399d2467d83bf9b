#pragma once

namespace Vorl
{

bool IsDebuggerAttached();

/// Stops in the debugger; without one it does nothing.
void BreakIntoDebugger();

} // namespace Vorl
