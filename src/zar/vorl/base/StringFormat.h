#pragma once

#include <vorl/base/UtfString.h>

namespace Vorl
{

/// A text composed as `printf` does it, but always with a decimal point. The compiler checks the arguments
/// against the format; an engine string is passed with `c_str()`.
[[gnu::format( printf, 1, 2 )]] UtfString StringFormat( const char* format, ... );

} // namespace Vorl
