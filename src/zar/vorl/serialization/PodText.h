#pragma once

#include <vorl/base/UtfString.h>

namespace Vorl
{

class Type;

/// A number, bool, character, text, identifier or the number of an enumeration as text. A value of another
/// type is reported and answered by false.
bool PodToText( UtfString& text, const Type& type, const void* value );

/// Reads such a value back. A text that holds no such value leaves it as it was and is answered by false.
bool TextToPod( void* value, const Type& type, UtfStringView text );

/// PodToText and TextToPod for the enumerators that a type names: null and false where there is none.
const UtfString* EnumToName( const Type& type, const void* value );
bool NameToEnum( void* value, const Type& type, UtfStringView name );

/// Room for the text of a value that has none of its own.
struct PodBuffer
{
    char digits[32];
    UtfString text;
};

/// PodToText without a copy: the text lies in the buffer or in the value.
bool PodToView( UtfStringView& view, PodBuffer& buffer, const Type& type, const void* value );

} // namespace Vorl
