#include <vorl/platform/Thread.h>

#include <algorithm>
#include <cstring>
#include <ctime>

#include <boost/thread/thread_only.hpp>
#include <pthread.h>
#include <sys/resource.h>

#if defined( __x86_64__ )
#include <cpuid.h>
#endif

namespace Vorl
{
namespace
{

bool IsCountedByCores()
{
#if defined( __x86_64__ )
    unsigned leaf, vendor[3], signature, unused;
    if ( !__get_cpuid( 0, &leaf, &vendor[0], &vendor[2], &vendor[1] ) ||
         std::memcmp( vendor, "AuthenticAMD", 12 ) != 0 ||
         !__get_cpuid( 1, &signature, &unused, &unused, &unused ) )
        return false;
    const unsigned family = ( signature >> 8 ) & 0xF;
    return family + ( family == 0xF ? ( signature >> 20 ) & 0xFF : 0 ) != 0x15;
#else
    return false;
#endif
}

unsigned CountHardwareThreads()
{
    unsigned count = std::thread::hardware_concurrency();
    if ( IsCountedByCores() )
        count = std::min( count, boost::thread::physical_concurrency() );
    return std::max( count, 1u );
}

} // namespace

unsigned GetHardwareThreadCount()
{
    static const unsigned s_count = CountHardwareThreads();
    return s_count;
}

void SetCurrentThreadName( const char* name )
{
    char kept[16] = "";
    std::strncpy( kept, name, sizeof( kept ) - 1 );
    pthread_setname_np( pthread_self(), kept );
}

void SetThreadPriorityLevel( std::thread::native_handle_type thread, ThreadPriority priority )
{
    constexpr int cNiceness[] = { -10, 0, 10 };
    clockid_t clock;
    if ( unsigned( priority ) >= std::size( cNiceness ) || pthread_getcpuclockid( thread, &clock ) != 0 )
        return;
    // The system ranks threads by their id, which a thread's clock holds inverted above three flag bits.
    setpriority( PRIO_PROCESS, id_t( ~( clock >> 3 ) ), cNiceness[int( priority )] );
}

} // namespace Vorl
