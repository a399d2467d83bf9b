#pragma once

#include <platform/win32/Types.h>

namespace Win32
{

enum ClipboardFormat
{
    CF_TEXT = 1
};

/// Keeps other programs from the clipboard; false while one of them has it.
bool OpenClipboard( HWND owner );
bool CloseClipboard();

bool IsClipboardFormatAvailable( ClipboardFormat format );

/// The text up to its zero byte, valid until the clipboard is closed; null when there is none.
const char* GetClipboardData( ClipboardFormat format );

} // namespace Win32
