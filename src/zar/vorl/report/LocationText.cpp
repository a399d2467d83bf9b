#include <cstdio>
#include <cstring>

#include <vorl/report/Report.h>

namespace Vorl
{

LocationText::LocationText( const std::source_location& location )
{
    const char* file = location.file_name();
    if ( !*file )
    {
        m_text[0] = 0;
        return;
    }
    const char* name = std::strrchr( file, '/' );
    const char* extension = std::strrchr( name ? name : file, '.' );
    const int length = int( extension ? extension - file : std::ptrdiff_t( std::strlen( file ) ) );
    std::snprintf( m_text, sizeof( m_text ), "%.*s:%u", length, file, unsigned( location.line() ) );
}

} // namespace Vorl
