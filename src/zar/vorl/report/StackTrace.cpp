#include <vorl/report/StackTrace.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <mutex>
#include <string_view>

#include <backtrace.h>
#include <cxxabi.h>

#include <vorl/report/Message.h>

namespace Vorl
{

namespace
{

/// As the debug information has them, which names functions of one file without their namespace.
constexpr std::string_view cReportFunctions[] = {
    "AskDeveloper", "RaiseException", "Vorl::Abort", "Vorl::Assert" };
constexpr const char* cUnknown = "??";

void IgnoreError( void*, const char*, int ) {}

backtrace_state* GetBacktraceState()
{
    static backtrace_state* const state = backtrace_create_state( nullptr, 1, &IgnoreError, nullptr );
    return state;
}

/// Cuts the parameters off a demangled name: "Vorl::Find(int) const" is "Vorl::Find".
std::string_view WithoutParameters( std::string_view name )
{
    std::size_t position = name.rfind( ')' );
    if ( position == name.npos )
        return name;
    for ( int depth = 1; depth > 0 && position > 0; )
    {
        const char character = name[--position];
        depth += ( character == ')' ) - ( character == '(' );
    }
    return name.substr( 0, position );
}

int OnFrame( void* context, std::uintptr_t address, const char* file, int line, const char* function )
{
    if ( address == std::uintptr_t( -1 ) )
        return 0;
    if ( !function )
        backtrace_syminfo(
            GetBacktraceState(), address,
            []( void* found, std::uintptr_t, const char* symbol, std::uintptr_t, std::uintptr_t )
            { *static_cast<const char**>( found ) = symbol; },
            &IgnoreError, &function );
    char* demangled = function ? abi::__cxa_demangle( function, nullptr, nullptr, nullptr ) : nullptr;
    const std::string_view name = demangled ? WithoutParameters( demangled ) : function ? function : cUnknown;
    if ( std::ranges::find( cReportFunctions, name ) == std::end( cReportFunctions ) )
    {
        const std::string_view path = file ? file : cUnknown;
        static_cast<Message*>( context )->Append(
            path.substr( path.rfind( '/' ) + 1 ), ':', line, " - ", name, '\n' );
    }
    std::free( demangled );
    return 0;
}

} // namespace

[[gnu::noinline]] void CaptureStackAddresses( StackAddresses& stack, int skipped )
{
    const auto add = []( void* context, std::uintptr_t address )
    {
        auto& found = *static_cast<StackAddresses*>( context );
        found.addresses[found.count++] = address;
        return int( found.count == std::ssize( found.addresses ) );
    };
    stack.count = 0;
    backtrace_simple( GetBacktraceState(), 1 + skipped, add, &IgnoreError, &stack );
    asm volatile( "" ); // a tail call would leave one caller less to skip
}

void AppendStackTrace( Message& trace, const StackAddresses& stack )
{
    // One thread reads the program's debug information, and the others find it read. If a thread has crashed
    // in here, its trace is written all the same.
    static constinit std::timed_mutex mutex;
    const std::unique_lock lock( mutex, std::chrono::system_clock::now() + std::chrono::seconds( 10 ) );
    for ( int index = 0; index < stack.count; ++index )
        backtrace_pcinfo( GetBacktraceState(), stack.addresses[index], &OnFrame, &IgnoreError, &trace );
}

[[gnu::noinline]] void CaptureStackTrace( Message& trace )
{
    StackAddresses stack;
    CaptureStackAddresses( stack, 1 );
    AppendStackTrace( trace, stack );
}

} // namespace Vorl
