#include "Progress.h"

#include <cstdio>

#include <unistd.h>

namespace MeshKiln
{

void ShowProgress( const std::string& text )
{
    static const bool isTerminal = isatty( STDERR_FILENO );
    if ( isTerminal )
        std::fprintf( stderr, "\r\x1b[K%s", text.c_str() );
}

} // namespace MeshKiln
