#pragma once

#include <locale>
#include <sstream>

#include <vorl/base/UtfString.h>

namespace Vorl
{

/// A standard string stream in the engine's memory. Numbers look the same whatever the user's language.
class StringStream : public std::basic_stringstream<char, std::char_traits<char>, StlAllocatorProxy<char>>
{
public:
    StringStream() { imbue( std::locale::classic() ); }

    /// What has been written.
    UtfString GetText() const { return UtfStringView( view() ); }
};

} // namespace Vorl
