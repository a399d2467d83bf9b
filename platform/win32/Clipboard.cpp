#include <platform/win32/Clipboard.h>

#include <platform/win32/Host.h>

namespace Win32
{

bool OpenClipboard( HWND )
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    return !std::exchange( host.clipboardTaken, true );
}

bool CloseClipboard()
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    return std::exchange( host.clipboardTaken, false );
}

bool IsClipboardFormatAvailable( ClipboardFormat format )
{
    return format == CF_TEXT && GetHost().clipboardText.has_value();
}

const char* GetClipboardData( ClipboardFormat format )
{
    return IsClipboardFormatAvailable( format ) ? GetHost().clipboardText->c_str() : nullptr;
}

} // namespace Win32
