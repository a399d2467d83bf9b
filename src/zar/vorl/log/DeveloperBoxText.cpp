#include <vorl/log/DeveloperBoxText.h>

#include <algorithm>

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

/// Takes a first piece off a line that is too long, or else the whole line; no character is cut in two.
std::string_view TakePiece( std::string_view& line, std::size_t maxLength )
{
    std::size_t length = std::min( line.size(), maxLength );
    while ( length < line.size() && length > maxLength - 3 && ( line[length] & 0xC0 ) == 0x80 )
        --length;
    const std::string_view piece = line.substr( 0, length );
    line.remove_prefix( length );
    return piece;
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
            shown.Append( TakePiece( line, cMaxLineLength ), "\r\n" );
        while ( !line.empty() );
    }
}

std::size_t AppendFittingText(
    Message& shown, std::string_view text, std::size_t lines, std::size_t lineLength )
{
    std::size_t count = 0;
    while ( !text.empty() )
    {
        std::string_view line = TakeLine( text );
        do
        {
            const std::string_view piece = TakePiece( line, lineLength );
            if ( count++ < lines )
                shown.Append( piece, '\n' );
        } while ( !line.empty() );
    }
    return count - std::min( count, lines );
}

} // namespace Vorl
