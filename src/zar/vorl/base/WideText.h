#pragma once

#include <vorl/base/UtfString.h>

namespace Vorl
{

/// UTF-8 as UTF-16. Characters beyond 0xFFFF become two units, what no unit can hold becomes U+FFFD.
WideString Utf8ToWide( UtfStringView text );

/// UTF-16 as UTF-8. Half a pair keeps its value, so that the way there and back changes nothing.
UtfString WideToUtf8( std::u16string_view text );

} // namespace Vorl
