#include <vorl/app/console/CmdParser.h>

#include <algorithm>

#include <vorl/base/SplitString.h>

namespace Vorl
{

std::uint64_t CmdParser::RegisterHandler( IdString name, CmdHandler handler )
{
    m_handlers[name].push_back( { m_nextHandle, std::move( handler ) } );
    return m_nextHandle++;
}

void CmdParser::UnregisterHandler( std::uint64_t handle )
{
    const auto isWanted = [handle]( const Entry& entry ) { return entry.handle == handle; };
    for ( auto& [name, entries] : m_handlers )
        entries.erase( std::remove_if( entries.begin(), entries.end(), isWanted ), entries.end() );
}

Vector<CmdHandler> CmdParser::Parse( UtfStringView line, UtfString& name, CmdArguments& arguments ) const
{
    Vector<CmdHandler> handlers;
    SplitString( arguments, line, " \t", true, "\"'" );
    if ( arguments.empty() )
        return handlers;
    name = std::move( arguments.front() );
    arguments.erase( arguments.begin() );
    const auto found = m_handlers.find( IdString::Unregistered( name ) );
    if ( found != m_handlers.end() )
        for ( const Entry& entry : found->second )
            handlers.push_back( entry.handler );
    return handlers;
}

} // namespace Vorl
