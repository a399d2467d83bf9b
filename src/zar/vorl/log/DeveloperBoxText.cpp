#include <vorl/log/DeveloperBoxText.h>

#include <vorl/base/RunningScript.h>
#include <vorl/report/Message.h>

namespace Vorl
{

namespace
{

constexpr std::size_t cMaxLineLength = 110;

/// The interpreter's function that calls from a script into the program.
constexpr std::string_view cInterpreterFrame = "lj_BC_FUNCC";

/// Takes the next line off the text, without its end.
std::string_view TakeLine( std::string_view& text )
{
    std::string_view line = text.substr( 0, text.find( '\n' ) );
    text.remove_prefix( std::min( line.size() + 1, text.size() ) );
    if ( line.ends_with( '\r' ) )
        line.remove_suffix( 1 );
    return line;
}

/// The length of the first piece of a line that is too long; no character is cut in two.
std::size_t GetPieceLength( std::string_view line )
{
    if ( line.size() <= cMaxLineLength )
        return line.size();
    std::size_t length = cMaxLineLength;
    while ( length > cMaxLineLength - 3 && ( line[length] & 0xC0 ) == 0x80 )
        --length;
    return length;
}

} // namespace

void AppendDeveloperBoxText( Message& shown, std::string_view text )
{
    const RunningScript* script = RunningScript::GetInnermost();
    while ( !text.empty() )
    {
        std::string_view line = TakeLine( text );
        if ( script && line.find( cInterpreterFrame ) != line.npos )
        {
            shown.Append( "LUA SCRIPT: `", script->GetName().GetString(), "`\r\n" );
            script = script->GetCaller();
            continue;
        }
        do
        {
            const std::size_t length = GetPieceLength( line );
            shown.Append( line.substr( 0, length ), "\r\n" );
            line.remove_prefix( length );
        } while ( !line.empty() );
    }
}

} // namespace Vorl
