#include <vorl/platform/Thread.h>

#include <algorithm>
#include <cstring>
#include <ctime>

#include <boost/thread/thread_only.hpp>
#include <pthread.h>
#include <signal.h>
#include <sys/mman.h>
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

/// Lets signals be handled on the thread that it belongs to when that has used up its own stack.
class SignalStack
{
public:
    SignalStack()
    {
        stack_t present{};
        if ( sigaltstack( nullptr, &present ) != 0 || !( present.ss_flags & SS_DISABLE ) )
            return;
        void* const memory =
            mmap( nullptr, cSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK, -1, 0 );
        if ( memory == MAP_FAILED )
            return;
        m_stack = { memory, 0, cSize };
        sigaltstack( &m_stack, nullptr );
    }

    ~SignalStack()
    {
        if ( !m_stack.ss_sp )
            return;
        const stack_t none{ nullptr, SS_DISABLE, 0 };
        sigaltstack( &none, nullptr );
        munmap( m_stack.ss_sp, cSize );
    }

    SignalStack( const SignalStack& ) = delete;
    SignalStack& operator=( const SignalStack& ) = delete;

private:
    static constexpr std::size_t cSize = 64 * 1024;

    stack_t m_stack{};
};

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
    [[maybe_unused]] static thread_local const SignalStack s_signalStack;
}

std::chrono::nanoseconds GetThreadWorkTime()
{
    timespec time{};
    clock_gettime( CLOCK_THREAD_CPUTIME_ID, &time );
    return std::chrono::seconds( time.tv_sec ) + std::chrono::nanoseconds( time.tv_nsec );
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
