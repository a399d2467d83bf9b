#include <vorl/report/Report.h>

#include <atomic>
#include <cstdlib>

#include <vorl/report/Listeners.h>
#include <vorl/report/Log.h>
#include <vorl/report/Message.h>
#include <vorl/report/ReportOutlet.h>

namespace Vorl
{

namespace
{

/// The signal is what a crash handler waits for, and the shell sees it in the exit status.
void EndProcess( const char* )
{
    std::abort();
}

constinit std::atomic<FatalHandler> g_fatalHandler = &EndProcess;
constinit std::atomic<const ReportOutlet*> g_outlet = nullptr;

} // namespace

void Assert( const char* condition, std::source_location location )
{
    condition = condition ? condition : "";
    const LocationText place( location );
    const Message text( "VORL_ASSERT( ", condition, " )" );
    const Report report{ Report::Kind::Assertion, condition, place.c_str() };
    NotifyListeners( report );
    WriteLogLine( text, &location );
    if ( const ReportOutlet* const outlet = g_outlet; outlet && outlet->ask( report ) )
        Abort( text, false, location );
}

void Abort( const char* message, bool showDialog, std::source_location location )
{
    message = message ? message : "";
    const LocationText place( location );
    const Report report{ Report::Kind::Abort, message, place.c_str() };
    NotifyListeners( report );
    WriteLogLine( Message( "VORL_ABORT( ", message, " )" ), &location );
    if ( const ReportOutlet* const outlet = g_outlet; outlet && showDialog )
        outlet->ask( report );
    g_fatalHandler.load()( message );
    std::abort();
}

FatalHandler SetFatalHandler( FatalHandler handler )
{
    return g_fatalHandler.exchange( handler ? handler : &EndProcess );
}

void SetReportOutlet( const ReportOutlet& outlet )
{
    g_outlet = &outlet;
}

const ReportOutlet* GetReportOutlet()
{
    return g_outlet;
}

} // namespace Vorl
