#pragma once

#include <vorl/base/UtfString.h>

/// What older editors and spreadsheets write in place of UTF-8:
///
///     if ( FindNonUtf8( text ) != text.npos )
///     {
///         ReportWindows1252( line );
///         text = decoded = DecodeWindows1252( text );
///     }
namespace Vorl
{

/// The offset of the first byte that UTF-8 would not have there; npos if there is none.
std::size_t FindNonUtf8( UtfStringView text );

UtfString DecodeWindows1252( UtfStringView text );

/// Says that a line of the file that is being read is taken for Windows-1252.
void ReportWindows1252( int line );

} // namespace Vorl
