#include <cstdio>
#include <ctime>

#include <vorl/report/Listeners.h>
#include <vorl/report/Message.h>

namespace Vorl
{

namespace
{

void WriteLine( const char* message, const char* location )
{
    const std::time_t now = std::time( nullptr );
    std::tm local = {};
    localtime_r( &now, &local );
    std::printf( "%02d:%02d:%02d: %s%s%s\n", local.tm_hour, local.tm_min, local.tm_sec, location,
        *location ? " - " : "", message );
}

} // namespace

void LogWithLocation( const char* message, bool, std::source_location location )
{
    const LocationText place( location );
    NotifyListeners( { Report::Kind::Line, message, place.c_str() } );
    WriteLine( message, place.c_str() );
}

void LogWithoutLocation( const char* message, bool )
{
    NotifyListeners( { Report::Kind::Line, message, "" } );
    WriteLine( message, "" );
}

bool IsLoggingEnabled()
{
    return true;
}

} // namespace Vorl
