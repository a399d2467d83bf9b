#include <vorl/app/console/Binder.h>
#include <vorl/app/console/Console.h>
#include <vorl/app/console/KeyNames.h>

namespace Vorl
{

/// An argument in the form in which the console reads it as one again.
static UtfString Quote( const UtfString& argument )
{
    const UtfStringView text = argument.View();
    if ( text.find_first_of( " \t" ) == text.npos && text.find_first_of( "\"'" ) != 0 )
        return argument;
    const char* quote = text.find( '"' ) == text.npos ? "\"" : "'";
    return quote + argument + quote;
}

/// Has a key run a command, which stands between quotes or without them to the end of the line.
static UtfString Bind( const CmdArguments& arguments )
{
    if ( arguments.size() < 2 )
        return "use: bind KEY COMMAND";
    const std::uint32_t key = FindKeyCode( arguments[0] );
    if ( key == 0 )
        return "unknown key";
    UtfString command = arguments[1];
    for ( std::size_t index = 2; index < arguments.size(); ++index )
        command = command + " " + Quote( arguments[index] );
    Binder::Instance()->Bind( key, command );
    return "";
}

static const std::uint64_t s_bind = Console::Instance()->AddCommand( "bind", &Bind );

} // namespace Vorl
