#pragma once

#include <vorl/application/WindowWin32.h>

namespace Yard
{

/// Writes what a window shows as a PNG file. What goes wrong is reported.
bool SaveScreenshot( const Vorl::WindowWin32& window, const char* path );

} // namespace Yard
