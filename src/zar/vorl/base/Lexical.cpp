#include <vorl/base/Lexical.h>

#include <charconv>

#include <vorl/base/WideText.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/report/Report.h>

namespace Vorl
{

/// In a file that people write, what follows a number is a slip: "1,5", or "2.9" for a whole number.
template<class Value>
static void LogRest( UtfStringView text, std::size_t length, Value value )
{
    if ( text.find_first_not_of( " \t", length ) != text.npos && ReadingScope::GetInnermost() )
        LogWithLocation( Message( "`", text, "` is read as ", value ) );
}

template<class Value>
bool ReadValue( UtfStringView text, Value& value )
{
    if constexpr ( std::is_same_v<Value, bool> )
    {
        int number;
        if ( !ReadValue( text, number ) || number < 0 || number > 1 )
            return false;
        value = number == 1;
    }
    else if constexpr ( std::is_arithmetic_v<Value> )
    {
        const auto [end, error] = std::from_chars( text.data(), text.data() + text.size(), value );
        if ( error != std::errc() )
            return false;
        LogRest( text, end - text.data(), value );
    }
    else if constexpr ( std::is_same_v<Value, WideString> )
        value = Utf8ToWide( text );
    else
        value = text;
    return true;
}

template<class Value>
UtfString WriteValue( const Value& value )
{
    char text[24];
    char* end = text + sizeof( text );
    if constexpr ( std::is_same_v<Value, bool> )
        return value ? "1" : "0";
    else if constexpr ( std::is_same_v<Value, char> )
        return UtfStringView( &value, 1 );
    else if constexpr ( std::is_same_v<Value, float> )
        return UtfStringView( text, std::to_chars( text, end, value, std::chars_format::general, 9 ).ptr );
    else if constexpr ( std::is_integral_v<Value> )
        return UtfStringView( text, std::to_chars( text, end, value ).ptr );
    else if constexpr ( std::is_same_v<Value, WideString> )
        return WideToUtf8( value );
    else
        return value;
}

#define VORL_LEXICAL( Value )                                                                                \
    template bool ReadValue( UtfStringView, Value& );                                                        \
    template UtfString WriteValue( const Value& );
VORL_LEXICAL( bool )
VORL_LEXICAL( signed char )
VORL_LEXICAL( unsigned char )
VORL_LEXICAL( short )
VORL_LEXICAL( unsigned short )
VORL_LEXICAL( int )
VORL_LEXICAL( unsigned )
VORL_LEXICAL( long )
VORL_LEXICAL( unsigned long )
VORL_LEXICAL( long long )
VORL_LEXICAL( unsigned long long )
VORL_LEXICAL( float )
VORL_LEXICAL( UtfString )
VORL_LEXICAL( WideString )
#undef VORL_LEXICAL
template bool ReadValue( UtfStringView, double& );
template UtfString WriteValue( const char& );

void ReportFailedCast( std::source_location location )
{
    Assert( "ERROR: failed lexical_cast!", location );
}

} // namespace Vorl
