#pragma once

#include <source_location>
#include <type_traits>

#include <vorl/base/UtfString.h>

/// Values as text and back, always with a decimal point.
///
///     const int count = lexical_cast<int>( text );      // reports a text that is no number, and gives 0
///     const UtfString text = lexical_cast<UtfString>( 0.1f );
///
///     if ( ReadValue( text, count ) )                   // where a bad text is no fault
///
/// The values are bool, float, the integers, and texts in UTF-8 or UTF-16.
namespace Vorl
{

/// Reads the value that a text begins with and ignores what follows it, which is logged where the thread reads
/// a file (see ReadingScope). False when it begins with none, or with one out of range; the value stays as it was
/// then. Blanks and "+" begin no number. A bool is 0 or 1.
template<class Value>
bool ReadValue( UtfStringView text, Value& value );

/// The text that ReadValue reads back; of a float nine digits, which tell it from every other.
template<class Value>
UtfString WriteValue( const Value& value );

void ReportFailedCast( std::source_location location );

/// Converts to or from text. A text that holds no such value is reported and gives 0.
template<class Target, class Source>
Target lexical_cast( const Source& source, std::source_location location = std::source_location::current() )
{
    Target target{};
    if constexpr ( std::is_convertible_v<const Source&, UtfStringView> )
    {
        if ( !ReadValue( source, target ) )
            ReportFailedCast( location );
    }
    else
        target = WriteValue( source );
    return target;
}

} // namespace Vorl
