#include "Progress.h"

#include <cstdio>

#include <unistd.h>

namespace MeshKiln
{

void ShowProgress( const std::string& text )
{
    static const bool isTerminal = isatty( STDERR_FILENO );
    // The line ends at the terminal's edge: only one line can be cleared.
    if ( isTerminal )
        std::fprintf( stderr, "\r\x1b[K\x1b[?7l%s\x1b[?7h", text.c_str() );
}

} // namespace MeshKiln
