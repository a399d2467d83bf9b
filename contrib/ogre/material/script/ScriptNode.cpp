#include <contrib/ogre/material/script/ScriptNode.h>

#include <vorl/report/Report.h>

namespace Vorl
{

static thread_local std::size_t t_faultCount = 0;

std::size_t GetScriptFaultCount()
{
    return t_faultCount;
}

std::string FormatScriptError(
    std::string_view file, unsigned line, std::string_view kind, std::string_view message )
{
    return std::string(
        Message( file, '(', line, "): ", kind, message.empty() ? "" : ": ", message ).View() );
}

std::string ScriptNode::JoinValues() const
{
    std::string text;
    for ( const std::string& value : values )
        text.append( &value == values.data() ? "" : " " ).append( value );
    return text;
}

void ScriptNode::ReportText( ScriptError error, std::string_view message ) const
{
    constexpr std::string_view cKinds[] = { "string expected", "number expected", "fewer parameters expected",
        "object name expected", "object allocation error", "invalid parameters", "unknown error",
        "object unsupported by render system", "reference to a non existing object" };
    std::string quoted = word;
    for ( const std::string& part : { name, JoinValues() } )
        if ( !part.empty() )
            quoted.append( " " ).append( part );
    ++t_faultCount;
    Assert(
        FormatScriptError( file, line, cKinds[int( error )], message.empty() ? quoted : message ).c_str() );
}

} // namespace Vorl
