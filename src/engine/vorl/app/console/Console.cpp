#include <vorl/app/console/Console.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

Console* Console::Instance()
{
    return GetSingleton<Console>();
}

std::uint64_t Console::AddCommand( IdString name, CmdHandler handler )
{
    const std::lock_guard lock( m_mutex );
    return m_parser.RegisterHandler( name, std::move( handler ) );
}

void Console::RemoveCommand( std::uint64_t handle )
{
    const std::lock_guard lock( m_mutex );
    m_parser.UnregisterHandler( handle );
}

bool Console::Execute( UtfStringView line )
{
    UtfString name;
    CmdArguments arguments;
    Vector<CmdHandler> handlers;
    {
        const std::lock_guard lock( m_mutex );
        handlers = m_parser.Parse( line, name, arguments );
    }
    if ( name.empty() )
        return true;
    UtfString error = handlers.empty() ? "unknown command" : "";
    for ( const CmdHandler& handler : handlers )
        error += handler( arguments );
    if ( !error.empty() )
        LogWithLocation( Message( "ERROR: `", line, "`: ", error.View() ) );
    return error.empty();
}

} // namespace Vorl
