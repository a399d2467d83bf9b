#include <vorl/report/Report.h>

#include <atomic>
#include <cstdlib>

#include <vorl/report/Debugger.h>
#include <vorl/report/DeveloperBox.h>
#include <vorl/report/Listeners.h>
#include <vorl/report/Log.h>
#include <vorl/report/Message.h>
#include <vorl/report/StackTrace.h>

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

} // namespace

void Assert( const char* condition, std::source_location location )
{
    condition = condition ? condition : "";
    const LocationText place( location );
    const Message text( "VORL_ASSERT( ", condition, " )" );
    NotifyListeners( { Report::Kind::Assertion, condition, place.c_str() } );
    WriteLogLine( text, &location, true );

    if ( !CanShowDeveloperBox() || IsAssertDialogSuppressed( place.c_str() ) )
        return;
    Message trace;
    CaptureStackTrace( trace );
    switch ( ShowAssertDialog( DeveloperBoxKind::Assertion, condition, trace, place.c_str() ) )
    {
    case DeveloperBoxAnswer::Break:
        return BreakIntoDebugger();
    case DeveloperBoxAnswer::Abort:
        Abort( text, false, location );
    case DeveloperBoxAnswer::Continue:
        return;
    }
}

void Abort( const char* message, bool showDialog, std::source_location location )
{
    message = message ? message : "";
    const LocationText place( location );
    NotifyListeners( { Report::Kind::Abort, message, place.c_str() } );
    WriteLogLine( Message( "VORL_ABORT( ", message, " )" ), &location, true );

    if ( showDialog && IsCrashDialogEnabled() && CanShowDeveloperBox() )
    {
        Message trace;
        CaptureStackTrace( trace );
        if ( ShowAssertDialog( DeveloperBoxKind::Abort, message, trace, place.c_str() ) ==
             DeveloperBoxAnswer::Break )
            BreakIntoDebugger();
    }
    g_fatalHandler.load()( message );
    std::abort();
}

FatalHandler SetFatalHandler( FatalHandler handler )
{
    return g_fatalHandler.exchange( handler ? handler : &EndProcess );
}

} // namespace Vorl
