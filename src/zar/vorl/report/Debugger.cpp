#include <vorl/report/Debugger.h>

#include <csignal>
#include <cstdio>

namespace Vorl
{

bool IsDebuggerAttached()
{
    // The kernel tells which process traces this one.
    std::FILE* status = std::fopen( "/proc/self/status", "r" );
    if ( !status )
        return false;
    int tracer = 0;
    char line[256];
    while ( std::fgets( line, sizeof( line ), status ) && std::sscanf( line, "TracerPid: %d", &tracer ) != 1 )
    {
    }
    std::fclose( status );
    return tracer != 0;
}

void BreakIntoDebugger()
{
    if ( IsDebuggerAttached() )
        std::raise( SIGTRAP );
}

} // namespace Vorl
