#include "SpareProcess.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <system_error>

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace MeshKiln
{

std::optional<int> RunInSpareProcess( const std::function<int()>& work )
{
    // What is still in the buffers would be written by both.
    std::fflush( nullptr );
    const pid_t parent = getpid();
    const pid_t child = fork();
    if ( child < 0 )
        throw std::system_error( errno, std::generic_category(), "No process can be started" );
    if ( child == 0 )
    {
        // Not to outlive the one who waits.
        prctl( PR_SET_PDEATHSIG, SIGKILL );
        if ( getppid() != parent )
            std::_Exit( EXIT_FAILURE );
        std::exit( work() );
    }
    int status = 0;
    while ( waitpid( child, &status, 0 ) < 0 && errno == EINTR )
        ;
    return WIFEXITED( status ) ? std::optional( WEXITSTATUS( status ) ) : std::nullopt;
}

} // namespace MeshKiln
