#include <algorithm>

#include <vorl/app/console/Console.h>
#include <vorl/config/Config.h>
#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>
#include <vorl/report/ReadingScope.h>

namespace Vorl
{

namespace
{
UtfString SetVariable( const UtfString& name, const UtfString& value )
{
    ConfigVariableBase* variable = GetConfigVarRegistry()->Find( name );
    if ( !variable )
        return "unknown configuration variable";
    const ReadingScope scope( name );
    return variable->SetFromString( value ) ? "" : "the variable takes no such value";
}

UtfString Set( const CmdArguments& arguments )
{
    if ( arguments.empty() || arguments.size() > 2 )
        return "use: set NAME VALUE";
    return SetVariable( arguments[0], arguments.size() == 2 ? arguments[1] : "" ); // a text can be empty
}

/// Of the values that are listed after a variable's name, the one that follows its present one.
UtfString GetNextValue( const CmdArguments& arguments )
{
    CmdArguments values( arguments.begin() + 1, arguments.end() );
    if ( values.empty() )
        values = { "0", "1" };
    const ConfigVariableBase* variable = GetConfigVarRegistry()->Find( arguments[0] );
    auto next = std::find_if( values.begin(), values.end(),
        [&]( const UtfString& value ) { return variable && variable->HasValue( value ); } );
    return next == values.end() || ++next == values.end() ? values.front() : *next;
}

template<bool isRemembered>
UtfString Toggle( const CmdArguments& arguments )
{
    if ( arguments.empty() )
        return "use: toggle NAME [VALUE ...]";
    const UtfString value = GetNextValue( arguments );
    const UtfString error = SetVariable( arguments[0], value );
    if ( isRemembered && error.empty() )
        GetConfig()->Set( arguments[0], value );
    return error;
}

const std::uint64_t s_commands[] = {
    Console::Instance()->AddCommand( "set", &Set ),
    Console::Instance()->AddCommand( "toggle", &Toggle<false> ),
    Console::Instance()->AddCommand( "config_toggle", &Toggle<true> ),
};
} // namespace

} // namespace Vorl
