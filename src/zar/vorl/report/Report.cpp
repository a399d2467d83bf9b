#include <vorl/report/Report.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>

#include <vorl/report/Listeners.h>
#include <vorl/report/Message.h>

namespace Vorl
{

namespace
{

void EndProcess( const char* )
{
    std::abort();
}

constinit std::atomic<FatalHandler> g_fatalHandler = &EndProcess;

} // namespace

void Assert( const char* condition, std::source_location location )
{
    const LocationText place( location );
    NotifyListeners( { Report::Kind::Assertion, condition, place.c_str() } );
    std::printf( "%s - VORL_ASSERT( %s )\n", place.c_str(), condition );
}

void Abort( const char* message, bool, std::source_location location )
{
    const LocationText place( location );
    NotifyListeners( { Report::Kind::Abort, message, place.c_str() } );
    std::printf( "%s - VORL_ABORT( %s )\n", place.c_str(), message );
    std::fflush( stdout );
    g_fatalHandler.load()( message );
    std::abort();
}

FatalHandler SetFatalHandler( FatalHandler handler )
{
    return g_fatalHandler.exchange( handler ? handler : &EndProcess );
}

} // namespace Vorl
