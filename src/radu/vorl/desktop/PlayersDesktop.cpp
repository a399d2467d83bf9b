#include <vorl/desktop/PlayersDesktop.h>

#include <algorithm>
#include <vector>

#include <vorl/log/DeveloperBoxText.h>
#include <vorl/log/TerminalPrompt.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{
namespace
{

/// Appends what surely has room on the screen, and sees to it that the rest can be read in the log.
void AppendTexts( Message& shown, const DeveloperBox& box )
{
    Message text;
    for ( const char* part : { box.location, box.message, box.trace } )
        if ( *part )
            text.Append( part, '\n' );
    const auto [lines, lineLength] = Desktop::GetTextRoom();
    const std::size_t missing = AppendFittingText( shown, text.View(), lines - 1, lineLength );
    if ( missing == 0 )
        return;
    shown.Append( "... and ", missing, " more lines" );
    if ( box.kind == DeveloperBoxKind::Message )
        return; // a crash has its own report, and may have happened while a line was written
    shown.Append( " in the log" );
    Message trace( "The whole stack trace:\n" ); // the message is there already
    AppendFittingText( trace, box.trace, SIZE_MAX, SIZE_MAX );
    LogWithoutLocation( trace );
}

/// The number of the button that leaves all as it is, or else of the first.
int FindHarmless( std::span<const DeveloperBoxButton> buttons )
{
    const auto found = std::ranges::find_if( buttons, []( const DeveloperBoxButton& button )
        { return button.answer == DeveloperBoxAnswer::Continue && button.ignoreCount == 0; } );
    return found != buttons.end() ? int( found - buttons.begin() ) : 0;
}

const DeveloperBoxButton* AskOnScreen( const DeveloperBox& box )
{
    if ( !Desktop::HasWindow() )
        return nullptr;
    Message text;
    AppendTexts( text, box );
    std::vector<const char*> buttons;
    for ( const DeveloperBoxButton& button : box.buttons )
        buttons.push_back( button.text );
    const int pressed = Desktop::Ask( box.title, text, buttons, FindHarmless( box.buttons ) );
    return pressed >= 0 ? &box.buttons[std::size_t( pressed )] : nullptr;
}

} // namespace

PlayersDesktop::PlayersDesktop()
{
    if ( !IsThere() )
        return; // which is for the program to say
    LogWithLocation( Message( m_session.GetStatus().c_str() ) );
    if ( !IsTerminalAtHand() )
        m_formerPresenter = SetDeveloperBoxPresenter( &AskOnScreen );
}

PlayersDesktop::~PlayersDesktop()
{
    if ( m_formerPresenter )
        SetDeveloperBoxPresenter( m_formerPresenter );
}

} // namespace Vorl
