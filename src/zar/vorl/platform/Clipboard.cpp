#include <vorl/platform/Clipboard.h>

#include <platform/win32/Clipboard.h>

namespace Vorl
{

std::optional<UtfString> GetClipboardText()
{
    if ( !Win32::OpenClipboard( nullptr ) )
        return std::nullopt;
    std::optional<UtfString> text;
    if ( Win32::IsClipboardFormatAvailable( Win32::CF_TEXT ) )
        if ( const char* data = Win32::GetClipboardData( Win32::CF_TEXT ) )
            text = UtfString( data );
    Win32::CloseClipboard();
    return text;
}

bool GetClipboardText( UtfString& text )
{
    std::optional<UtfString> found = GetClipboardText();
    if ( found )
        text = std::move( *found );
    return found.has_value();
}

} // namespace Vorl
