#include "SpareProcess.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>

#include <malloc.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace MeshKiln
{

namespace
{

/// Readies the heap for work that takes a lot of memory for a short time. Fetching it page by page can take
/// longer than the work: so it comes in large pages, and what is freed stays for the next use.
void PrepareHeap()
{
#ifndef VORL_SYSTEM_HEAP // sanitizers keep books on every address
    constexpr std::size_t LargePage = std::size_t( 2 ) << 20, Size = std::size_t( 4 ) << 30;
    mallopt( M_MMAP_MAX, 0 );
    mallopt( M_TRIM_THRESHOLD, -1 );
    // Only addresses, which cost nothing until they are used. Without them the work is merely slower.
    if ( void* memory = std::aligned_alloc( LargePage, Size ) )
    {
        madvise( memory, Size, MADV_HUGEPAGE );
        std::free( memory );
    }
#endif
}

} // namespace

int RunInSpareProcess( const std::function<int()>& work )
{
    // What is still in the buffers would be written by both.
    std::fflush( nullptr );
    const pid_t parent = getpid();
    const pid_t child = fork();
    if ( child < 0 )
    {
        std::perror( "No process can be started" );
        return EXIT_FAILURE;
    }
    if ( child == 0 )
    {
        // Not to outlive the one who waits.
        prctl( PR_SET_PDEATHSIG, SIGTERM );
        if ( getppid() != parent )
            std::_Exit( EXIT_FAILURE );
        PrepareHeap();
        std::exit( work() );
    }
    int status = 0;
    while ( waitpid( child, &status, 0 ) < 0 && errno == EINTR )
        ;
    return WIFEXITED( status ) ? WEXITSTATUS( status ) : KilledStatus + WTERMSIG( status );
}

} // namespace MeshKiln
