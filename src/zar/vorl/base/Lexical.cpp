#include <vorl/base/Lexical.h>

#include <charconv>

#include <vorl/base/WideText.h>
#include <vorl/report/Report.h>

namespace Vorl
{

template<class Value>
bool ReadValue( UtfStringView text, Value& value )
{
    return std::from_chars( text.data(), text.data() + text.size(), value ).ec == std::errc();
}

template<>
bool ReadValue( UtfStringView text, bool& value )
{
    int number;
    if ( !ReadValue( text, number ) || number < 0 || number > 1 )
        return false;
    value = number == 1;
    return true;
}

template<>
bool ReadValue( UtfStringView text, UtfString& value )
{
    value = text;
    return true;
}

template<>
bool ReadValue( UtfStringView text, WideString& value )
{
    value = Utf8ToWide( text );
    return true;
}

template<class Value>
UtfString WriteValue( const Value& value )
{
    char text[24];
    char* end = text + sizeof( text );
    if constexpr ( std::is_floating_point_v<Value> )
        end = std::to_chars( text, end, value, std::chars_format::general, 9 ).ptr;
    else
        end = std::to_chars( text, end, value ).ptr;
    return UtfStringView( text, end );
}

template<>
UtfString WriteValue( const bool& value )
{
    return value ? "1" : "0";
}

template<>
UtfString WriteValue( const char& value )
{
    return UtfStringView( &value, 1 );
}

template<>
UtfString WriteValue( const UtfString& value )
{
    return value;
}

template<>
UtfString WriteValue( const WideString& value )
{
    return WideToUtf8( value );
}

#define VORL_LEXICAL( Value )                                                                                \
    template bool ReadValue( UtfStringView, Value& );                                                        \
    template UtfString WriteValue( const Value& );
VORL_LEXICAL( short )
VORL_LEXICAL( unsigned short )
VORL_LEXICAL( int )
VORL_LEXICAL( unsigned )
VORL_LEXICAL( long )
VORL_LEXICAL( unsigned long )
VORL_LEXICAL( long long )
VORL_LEXICAL( unsigned long long )
VORL_LEXICAL( float )
#undef VORL_LEXICAL

void ReportFailedCast( std::source_location location )
{
    Assert( "ERROR: failed lexical_cast!", location );
}

} // namespace Vorl
