#include <algorithm>

#include <vorl/app/console/Console.h>
#include <vorl/base/Lexical.h>
#include <vorl/config/Config.h>
#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>

namespace Vorl
{

namespace
{
UtfString SetVariable( const UtfString& name, const UtfString& value )
{
    ConfigVariableBase* variable = GetConfigVarRegistry()->Find( name );
    if ( !variable )
        return "unknown configuration variable";
    return variable->SetFromString( value ) ? "" : "the variable takes no such value";
}

UtfString Set( const CmdArguments& arguments )
{
    if ( arguments.empty() || arguments.size() > 2 )
        return "use: set NAME VALUE";
    return SetVariable( arguments[0], arguments.size() == 2 ? arguments[1] : "" ); // a text can be empty
}

/// Goes on from a variable's value to the next one that is listed.
UtfString Toggle( const CmdArguments& arguments )
{
    if ( arguments.empty() )
        return "use: toggle NAME [VALUE ...]";
    CmdArguments values( arguments.begin() + 1, arguments.end() );
    if ( values.empty() )
        values = { "0", "1" };
    const ConfigVariableBase* variable = GetConfigVarRegistry()->Find( arguments[0] );
    const UtfString present = variable ? variable->ToString() : "";
    const auto isPresent = [&]( const UtfString& value )
    {
        // Numbers can be written in several ways.
        float number = 0;
        return value == present || ( ReadValue( value, number ) && WriteValue( number ) == present );
    };
    auto next = std::find_if( values.begin(), values.end(), isPresent );
    if ( next == values.end() || ++next == values.end() )
        next = values.begin();
    return SetVariable( arguments[0], *next );
}

/// The same, and the configuration remembers the value.
UtfString ConfigToggle( const CmdArguments& arguments )
{
    const UtfString error = Toggle( arguments );
    if ( error.empty() )
        GetConfig()->Set( arguments[0], GetConfigVarRegistry()->Find( arguments[0] )->ToString() );
    return error;
}

const std::uint64_t s_commands[] = {
    Console::Instance()->AddCommand( "set", &Set ),
    Console::Instance()->AddCommand( "toggle", &Toggle ),
    Console::Instance()->AddCommand( "config_toggle", &ConfigToggle ),
};
} // namespace

} // namespace Vorl
