#include <vorl/event/EventHandlerContainer.h>

#include <vorl/report/Message.h>

namespace Vorl
{

void ReportFailedEventHandler( const char* eventName )
{
    Message message( "ERROR: a handler of ", eventName, " failed" );
    try
    {
        throw;
    }
    catch ( const std::exception& exception )
    {
        Assert( message.Append( ": ", exception.what() ) );
    }
    catch ( ... )
    {
        Assert( message );
    }
}

} // namespace Vorl
