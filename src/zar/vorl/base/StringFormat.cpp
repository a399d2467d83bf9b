#include <vorl/base/StringFormat.h>

#include <cstdarg>
#include <cstdio>

#include <locale.h>

namespace Vorl
{

UtfString StringFormat( const char* format, ... )
{
    static const locale_t plain = newlocale( LC_ALL_MASK, "C", nullptr );
    const locale_t previous = uselocale( plain );

    std::va_list arguments;
    va_start( arguments, format );
    std::va_list measured;
    va_copy( measured, arguments );
    const int size = std::vsnprintf( nullptr, 0, format, measured );
    va_end( measured );
    UtfString text;
    if ( size > 0 )
    {
        text.resize( std::size_t( size ) );
        std::vsnprintf( text.data(), text.size() + 1, format, arguments );
    }
    va_end( arguments );

    uselocale( previous );
    return text;
}

} // namespace Vorl
