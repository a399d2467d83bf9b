#pragma once

#include <vorl/base/StringHash.h>

namespace Win32
{
struct WindowHandle;
}

namespace Vorl
{

/// Saves the screen, scaled to a window's client area, as a BMP file with 32 bits a pixel. The window itself
/// shows the scaled screen from then on: this is for crash reports. Answers false, and leaves no file, when
/// the window is minimised or without the focus; false also when the file cannot be written.
bool SaveWindowScreenshot( Win32::WindowHandle* window, bool hasFocus, UtfStringView path );

} // namespace Vorl
