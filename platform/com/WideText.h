#pragma once

#include <string>
#include <string_view>

/// The graphics interfaces speak wchar_t, the engine UTF-8. What is no character becomes U+FFFD.
namespace Com
{

std::string ToUtf8( std::wstring_view text );
std::wstring ToWide( std::string_view text );

/// Null is the empty text.
inline std::string ToUtf8( const wchar_t* text )
{
    return ToUtf8( std::wstring_view( text ? text : L"" ) );
}

} // namespace Com
