#include <vorl/report/Log.h>

#include <cstdio>
#include <ctime>

#include <vorl/report/Listeners.h>
#include <vorl/report/Message.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/report/ReportOutlet.h>

namespace Vorl
{

void WriteToConsoleAndDebugger( const char* text )
{
    std::fputs( text, stdout );
}

void WriteLogLine( const char* message, const std::source_location* location )
{
    const std::time_t now = std::time( nullptr );
    std::tm local = {};
    localtime_r( &now, &local );
    char time[16];
    std::strftime( time, sizeof( time ), "%H:%M:%S: ", &local );

    Message line( time );
    if ( location )
        line.Append( LocationText( *location ).c_str(), " - " );
    if ( const ReadingScope* const scope = ReadingScope::GetInnermost() )
        line.Append( scope->GetText(), ": " );
    line.Append( message, '\n' );

    WriteToConsoleAndDebugger( line );
    std::fflush( stdout );
    if ( const ReportOutlet* const outlet = GetReportOutlet() )
        outlet->write( line.View(), location );
}

void LogWithLocation( const char* message, std::source_location location )
{
    NotifyListeners( { Report::Kind::Line, message ? message : "", LocationText( location ).c_str() } );
    WriteLogLine( message, &location );
}

void LogWithoutLocation( const char* message )
{
    NotifyListeners( { Report::Kind::Line, message ? message : "", "" } );
    WriteLogLine( message, nullptr );
}

bool IsLoggingEnabled()
{
    return true;
}

} // namespace Vorl
